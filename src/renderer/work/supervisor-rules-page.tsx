import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function SupervisorRulesPage() {
  return <NotBuiltYet name="Supervisor rules" />
}
