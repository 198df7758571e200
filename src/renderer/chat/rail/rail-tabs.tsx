import type { ComponentType, Ref } from 'react'
import { useIntl } from 'react-intl'
import { ChangesRailBody } from './changes-rail.tsx'
import { ChangesRailPill } from './changes-rail-pill.tsx'
import { ContextRail } from './context-rail.tsx'
import { changesRailMessages, contextRailMessages } from './messages.ts'
import type { RailTabId } from './rail-state.ts'
import { useFileChanges } from './use-file-changes.ts'

export interface RailPillProps {
  ref: Ref<HTMLButtonElement>
  /** The id of the panel that it opens. */
  panelId: string
  onOpen: () => void
}

export interface RailTab {
  id: RailTabId
  /** What the tab and the open panel are called. */
  useNames: () => { label: string; panel: string; close: string }
  Body: ComponentType
  /** What stands for the tab while the rail is closed, if the chat has something for it. */
  pill?: { useIsThere: () => boolean; Pill: ComponentType<RailPillProps> }
}

/** The views of a chat that are not messages, in their order. The list is the same as long as the page lives. */
export const railTabs: readonly RailTab[] = [
  {
    id: 'changes',
    useNames() {
      const { formatMessage } = useIntl()
      const { files } = useFileChanges()
      return {
        label: formatMessage(changesRailMessages.tabChanges, { count: String(files.length) }),
        panel: formatMessage(changesRailMessages.title),
        close: formatMessage(changesRailMessages.close),
      }
    },
    Body: ChangesRailBody,
    pill: { useIsThere: () => useFileChanges().files.length > 0, Pill: ChangesRailPill },
  },
  {
    id: 'context',
    useNames() {
      const { formatMessage } = useIntl()
      const label = formatMessage(contextRailMessages.tab)
      return { label, panel: label, close: formatMessage(contextRailMessages.close) }
    },
    Body: ContextRail,
  },
]
