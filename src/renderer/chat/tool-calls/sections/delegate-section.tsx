import ExternalLink from 'lucide-react/icons/external-link'
import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../../shared/error-text.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { loadPhaseLabel } from '../../../serving/stage/stage-texts.ts'
import { delegateMessages, toolCallMessages } from '../messages.ts'
import { delegateServedText } from './delegate.ts'
import { readDelegateServed, type useLoadingNode } from './delegate-nodes.ts'

interface DelegateSectionProps {
  /** The chat in which the delegate works. */
  sessionId: string
  running: boolean
  loadingNode: ReturnType<typeof useLoadingNode>
}

/** Where a delegate works or worked, and the way to its chat. */
export function DelegateSection({ sessionId, running, loadingNode }: DelegateSectionProps) {
  const intl = useIntl()
  if (running)
    return loadingNode ? (
      <p data-testid="delegate-loading-line" className={`px-3.5 py-2.5 ${typeScale.bodyMuted}`}>
        {intl.formatMessage(delegateMessages.loading, {
          node: loadingNode.name,
          phase: loadPhaseLabel(intl, loadingNode.phase),
        })}
      </p>
    ) : null
  const open = () => window.desktopBridge.createChatWindow({ resumeSessionId: sessionId, viewType: 'pair' })
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 px-3.5 py-2.5">
      <DelegateServedLine sessionId={sessionId} />
      <Button size="sm" icon={<ExternalLink />} className="ml-auto" onClick={open}>
        {intl.formatMessage(toolCallMessages.viewSubagentSession)}
      </Button>
    </div>
  )
}

function DelegateServedLine({ sessionId }: { sessionId: string }) {
  const intl = useIntl()
  const [text, setText] = useState('')
  useEffect(() => {
    let isCurrent = true
    const read = async () => {
      try {
        const served = await readDelegateServed(sessionId)
        return served ? delegateServedText(intl, served.record, (node) => served.names.get(node) || node) : ''
      } catch (error) {
        return intl.formatMessage(delegateMessages.unread, { error: errorText(error) })
      }
    }
    void read().then((next) => isCurrent && setText(next))
    return () => {
      isCurrent = false
    }
  }, [sessionId, intl])
  return (
    text && (
      <p data-testid="delegate-served-line" className={`wrap-anywhere ${typeScale.bodyMuted}`}>
        {text}
      </p>
    )
  )
}
