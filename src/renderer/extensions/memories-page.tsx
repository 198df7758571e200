import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function MemoriesPage() {
  return <NotBuiltYet name="Memories" />
}
