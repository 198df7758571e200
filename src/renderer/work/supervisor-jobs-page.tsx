import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function SupervisorJobsPage() {
  return <NotBuiltYet name="Supervisor jobs" />
}
