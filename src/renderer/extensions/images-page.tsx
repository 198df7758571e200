import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function ImagesPage() {
  return <NotBuiltYet name="Images" />
}
