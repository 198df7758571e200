import { useNavigate } from 'react-router'
import { usePageOptions } from '../foundation/navigation/use-page-options.ts'
import { SettingsView } from './settings-view.tsx'

export default function SettingsPage() {
  const navigate = useNavigate()
  return <SettingsView viewOptions={usePageOptions()} onClose={() => void navigate('/')} />
}
