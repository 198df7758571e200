import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function BenchmarkPage() {
  return <NotBuiltYet name="The benchmark" />
}
