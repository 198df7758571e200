import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function SettingsPage() {
  return <NotBuiltYet name="Settings" />
}
