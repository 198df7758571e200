import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function AppsPage() {
  return <NotBuiltYet name="Apps" />
}
