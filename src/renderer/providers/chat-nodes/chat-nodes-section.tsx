import BookmarkPlus from 'lucide-react/icons/bookmark-plus'
import Plus from 'lucide-react/icons/plus'
import X from 'lucide-react/icons/x'
import type { ReactNode } from 'react'
import { type IntlShape, useIntl } from 'react-intl'
import {
  DropdownMenuCheckboxItem,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  keepMenuOpen,
} from '../../foundation/kit/dropdown-menu.tsx'
import { fontWeight, radii, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { type NodeState, NodeStateBadge } from '../../serving/nodes/badges/node-badges.tsx'
import type { NodesDialog } from '../models-bar/places.ts'
import type { ChatNodes } from './current-chat-nodes.ts'
import { nodesChipMenuMessages as messages } from './messages.ts'

export const MenuHeading = ({ children }: { children: ReactNode }) => (
  <DropdownMenuLabel className={cn('pb-0.5', typeScale.zone, fontWeight.semibold)}>{children}</DropdownMenuLabel>
)

/**
 * For a menu item that disappears when it's chosen. Keeps the menu open and moves focus to it, so that the arrow keys
 * still work.
 */
function moveFocusToMenu(event: Event) {
  keepMenuOpen(event)
  if (event.target instanceof Element) event.target.closest<HTMLElement>('[role=menu]')?.focus()
}

function chatNodesText({ formatMessage }: IntlShape, chatNodes: ChatNodes, lead: string | undefined) {
  if (!lead) return formatMessage(messages.noneLine)
  if (chatNodes.kind === 'strategy')
    return formatMessage(messages.strategyLine, { strategy: chatNodes.strategy.name, lead })
  return formatMessage(chatNodes.nodes.length > 1 ? messages.setLine : messages.oneLine, { lead })
}

/** Shows which node answers the chat and which nodes its delegates share, and lets the user change these nodes. */
export function ChatNodesSection({
  chatNodes,
  nameOf,
  stateOf,
  onSetNodes,
  onOpenDialog,
}: {
  chatNodes: ChatNodes
  nameOf: (nodeId: string) => string
  stateOf: (nodeId: string) => NodeState
  onSetNodes: (nodes: string[], answerOnNext: boolean) => void
  onOpenDialog: (dialog: NodesDialog) => void
}) {
  const intl = useIntl()
  const say = intl.formatMessage
  const { nodes, answerOnNext } = chatNodes
  const lead = nodes[0] && nameOf(nodes[0])
  const set = chatNodes.kind === 'set' ? chatNodes : null

  return (
    <DropdownMenuGroup data-testid="chat-nodes-section" aria-label={say(messages.chatNodes)}>
      <MenuHeading>{say(messages.chatNodes)}</MenuHeading>
      {lead && (
        <div data-testid="chat-nodes-chips" className="flex flex-wrap gap-1.5 px-2 py-1">
          {nodes.map((id, at) => (
            <div
              key={id}
              data-testid={`chat-node-${id}`}
              data-lead={at === 0 ? 'yes' : undefined}
              className={cn(
                'flex h-7 max-w-full items-center gap-1.5 border pr-[3px] pl-2 text-qv-meta',
                at === 0 ? 'border-qv-accent' : 'border-qv-border-strong',
                radii.control,
              )}
            >
              <span title={nameOf(id)} className={cn('truncate', fontWeight.medium)}>
                {nameOf(id)}
              </span>
              {at === 0 && (
                <span data-testid="chat-node-answers" className="shrink-0 text-qv-accent-text">
                  {say(messages.answers)}
                </span>
              )}
              <NodeStateBadge state={stateOf(id)} />
              {set && at > 0 && (
                <DropdownMenuItem
                  data-testid={`chat-node-remove-${id}`}
                  aria-label={say(messages.takeOut, { node: nameOf(id) })}
                  title={say(messages.takeOut, { node: nameOf(id) })}
                  className="-mr-0.5 size-6 justify-center p-0"
                  onSelect={(event) => {
                    moveFocusToMenu(event)
                    onSetNodes(nodes.toSpliced(at, 1), answerOnNext)
                  }}
                >
                  <X aria-hidden className="size-3.5" />
                </DropdownMenuItem>
              )}
            </div>
          ))}
        </div>
      )}
      <p data-testid="chat-nodes-line" className={cn('px-2 py-1 wrap-anywhere', typeScale.meta)}>
        {chatNodesText(intl, chatNodes, lead)}
      </p>
      {set && lead && nodes.length > 1 && (
        <DropdownMenuCheckboxItem
          data-testid="chat-nodes-answer-on-next"
          checked={answerOnNext}
          onSelect={keepMenuOpen}
          onCheckedChange={(isOn) => onSetNodes(nodes, isOn)}
        >
          <span className="min-w-0 wrap-anywhere">
            {say(messages.answerOnNext, { lead })}
            <span className={cn('block', typeScale.meta)}>{say(messages.answerOnNextWhy, { lead })}</span>
          </span>
        </DropdownMenuCheckboxItem>
      )}
      <DropdownMenuItem data-testid="chat-nodes-add" onSelect={() => onOpenDialog({ kind: 'add-node' })}>
        <Plus />
        {say(messages.addNode)}
      </DropdownMenuItem>
      {set && (
        <DropdownMenuItem
          data-testid="chat-nodes-save"
          onSelect={() => onOpenDialog({ kind: 'save-strategy', strategyId: set.strategyId })}
        >
          <BookmarkPlus />
          {say(messages.saveAsStrategy)}
        </DropdownMenuItem>
      )}
      <DropdownMenuSeparator />
    </DropdownMenuGroup>
  )
}
