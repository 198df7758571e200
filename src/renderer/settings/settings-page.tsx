import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function SettingsPage() {
  return <NotBuiltYet name="Settings" />
}
