import { useIntl } from 'react-intl'
import { ChangesRailBody } from './changes-rail.tsx'
import { ChangesRailPill } from './changes-rail-pill.tsx'
import { changesRailMessages } from './messages.ts'
import type { RailTab } from './rail-tab.ts'
import { useFileChanges } from './use-file-changes.ts'

export function useChangesTab(): RailTab {
  const { formatMessage } = useIntl()
  const { files } = useFileChanges()
  return {
    id: 'changes',
    label: formatMessage(changesRailMessages.tabChanges, { count: String(files.length) }),
    panelName: formatMessage(changesRailMessages.title),
    closeName: formatMessage(changesRailMessages.close),
    Body: ChangesRailBody,
    Pill: ChangesRailPill,
    isThere: files.length > 0,
  }
}
