import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function AppsPage() {
  return <NotBuiltYet name="Apps" />
}
