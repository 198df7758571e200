import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function PermissionRulesPage() {
  return <NotBuiltYet name="Permission rules" />
}
