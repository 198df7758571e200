import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function NodesPage() {
  return <NotBuiltYet name="Nodes" />
}
