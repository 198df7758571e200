import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function StandaloneAppPage() {
  return <NotBuiltYet name="Standalone apps" />
}
