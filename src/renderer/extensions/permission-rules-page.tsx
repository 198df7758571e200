import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function PermissionRulesPage() {
  return <NotBuiltYet name="Permission rules" />
}
