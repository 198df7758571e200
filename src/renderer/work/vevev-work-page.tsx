import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function VevevWorkPage() {
  return <NotBuiltYet name="The agent desk" />
}
