import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function StandaloneAppPage() {
  return <NotBuiltYet name="Standalone apps" />
}
