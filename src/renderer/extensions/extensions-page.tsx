import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function ExtensionsPage() {
  return <NotBuiltYet name="MCPs" />
}
