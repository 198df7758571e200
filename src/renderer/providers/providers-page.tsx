import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function ProvidersPage() {
  return <NotBuiltYet name="Providers" />
}
