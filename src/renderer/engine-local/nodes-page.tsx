import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function NodesPage() {
  return <NotBuiltYet name="Nodes" />
}
