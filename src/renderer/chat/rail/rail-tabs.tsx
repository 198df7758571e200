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
  label: string
  /** What the open panel and its close button are called. */
  panelName: string
  closeName: string
  Body: ComponentType
  /** Stands for the tab while the rail is closed. A tab without one opens at any time. */
  Pill?: ComponentType<RailPillProps>
  /** Whether the chat has something for the tab. */
  isThere: boolean
}

function useChangesTab(): RailTab {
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

function useContextTab(): RailTab {
  const { formatMessage } = useIntl()
  const label = formatMessage(contextRailMessages.tab)
  const closeName = formatMessage(contextRailMessages.close)
  return { id: 'context', label, panelName: label, closeName, Body: ContextRail, isThere: false }
}

/** The views of a chat that are not messages, in their order. */
export const useRailTabs = (): readonly RailTab[] => [useChangesTab(), useContextTab()]
