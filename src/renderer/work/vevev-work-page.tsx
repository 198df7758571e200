import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function VevevWorkPage() {
  return <NotBuiltYet name="The agent desk" />
}
