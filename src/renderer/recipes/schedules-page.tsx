import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function SchedulesPage() {
  return <NotBuiltYet name="Schedules" />
}
