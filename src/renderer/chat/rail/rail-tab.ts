import type { ComponentType, Ref } from 'react'
import type { RailTabId } from './rail-state.ts'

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
  /** The person knows what it has, so that no pill points there. */
  isPillHidden?: boolean
  /** It also says something while there is nothing. */
  opensEmpty?: boolean
}
