import { AppSettingsSection } from './app-settings-section.tsx'
import { ConfigEditor } from './configuration/config-editor.tsx'

export default function AppPanel({ section }: { section?: string }) {
  return (
    <>
      <ConfigEditor />
      <AppSettingsSection scrollToSection={section} />
    </>
  )
}
