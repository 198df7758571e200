import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function SupervisorRulesPage() {
  return <NotBuiltYet name="Supervisor rules" />
}
