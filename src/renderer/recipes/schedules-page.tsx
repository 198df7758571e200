import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function SchedulesPage() {
  return <NotBuiltYet name="Schedules" />
}
