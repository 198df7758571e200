import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function ExtensionsPage() {
  return <NotBuiltYet name="MCPs" />
}
