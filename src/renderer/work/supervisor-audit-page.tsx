import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function SupervisorAuditPage() {
  return <NotBuiltYet name="The supervisor’s audit" />
}
