import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function MemoriesPage() {
  return <NotBuiltYet name="Memories" />
}
