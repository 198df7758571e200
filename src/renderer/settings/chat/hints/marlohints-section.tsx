import Settings2 from 'lucide-react/icons/settings-2'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useProjectFolder } from '../../../engine-client/project-folder.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { SettingsRow } from '../../cards/settings-row.tsx'
import { MarlohintsModal } from './marlohints-modal.tsx'
import { marlohintsSectionMessages as messages } from './messages.ts'

export function MarlohintsSection() {
  const { formatMessage } = useIntl()
  const [isOpen, setOpen] = useState(false)
  const folder = useProjectFolder()
  return (
    <SettingsRow
      title={formatMessage(messages.title)}
      description={formatMessage(messages.description)}
      control={
        <Button size="sm" icon={<Settings2 />} onClick={() => setOpen(true)}>
          {formatMessage(messages.configure)}
        </Button>
      }
    >
      {isOpen && <MarlohintsModal directory={folder || '~'} onClose={() => setOpen(false)} />}
    </SettingsRow>
  )
}
