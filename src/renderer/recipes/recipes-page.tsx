import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function RecipesPage() {
  return <NotBuiltYet name="Recipes" />
}
