import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function RecipesPage() {
  return <NotBuiltYet name="Recipes" />
}
