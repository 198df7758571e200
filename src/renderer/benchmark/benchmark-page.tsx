import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function BenchmarkPage() {
  return <NotBuiltYet name="The benchmark" />
}
