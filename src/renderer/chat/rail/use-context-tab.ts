import { useIntl } from 'react-intl'
import { ContextRail } from './context-rail.tsx'
import { contextRailMessages } from './messages.ts'
import type { RailTab } from './rail-tab.ts'

export function useContextTab(): RailTab {
  const { formatMessage } = useIntl()
  const label = formatMessage(contextRailMessages.tab)
  const closeName = formatMessage(contextRailMessages.close)
  return { id: 'context', label, panelName: label, closeName, Body: ContextRail, isThere: false }
}
