import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function SupervisorAuditPage() {
  return <NotBuiltYet name="The supervisor’s audit" />
}
