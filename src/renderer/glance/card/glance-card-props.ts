import type { EngineGlancePush } from '../../../shared/glance/glance-push.ts'
import type { FormingCalls } from '../../chat/working/forming-calls.ts'
import type { DragHandlers } from './use-pointer-drag.ts'

/** A control shows only where its action is given. */
export interface GlanceCardProps {
  push: EngineGlancePush
  /** In the sidebar, or in a window of its own. */
  variant: 'dock' | 'desktop'
  /** A pill of one line in place of the card. */
  collapsed: boolean
  /** With its details. */
  expanded: boolean
  onOpenEngine: () => void
  onOpenSession: (sessionId: string) => void
  onOpenNode?: (nodeId: string) => void
  onToggleExpanded: () => void
  onCollapsedChange: (collapsed: boolean) => void
  onClose?: () => void
  onHide?: () => void
  onDismissFailure?: () => void
  /** Of the chat that the engine serves. */
  forming?: FormingCalls
  chatName?: (sessionId: string, name: string) => string
  dragHandlers?: DragHandlers
}
