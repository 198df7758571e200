import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function SupervisorJobsPage() {
  return <NotBuiltYet name="Supervisor jobs" />
}
