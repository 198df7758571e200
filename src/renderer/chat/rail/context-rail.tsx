import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { CompactionPreview } from '../../../shared/protocol/compaction.ts'
import { toneText, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { readCompactionPreview, subscribeCompactionNoteChanged } from '../compaction/compaction-calls.ts'
import { useChat, useChatScope } from '../controller/chat-scope.ts'
import { NoteSections } from './context-note.tsx'
import { AlwaysHereSection, KeptSection, LastKeptSection, WritesSection } from './context-sections.tsx'
import { contextRailMessages as messages } from './messages.ts'

type PreviewState =
  { kind: 'loading' } | { kind: 'ready'; preview: CompactionPreview } | { kind: 'failed'; error: string }

/** Reads it anew with every message, and whenever the note of the chat changes. */
function useCompactionPreview(): PreviewState {
  const { sessionId } = useChatScope()
  const messageCount = useChat((chat) => chat.messages.length)
  const [state, setState] = useState<PreviewState>({ kind: 'loading' })
  const newest = useRef(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new message changes what would be kept
  useEffect(() => {
    const read = async () => {
      const mine = ++newest.current
      let next: PreviewState
      try {
        next = { kind: 'ready', preview: await readCompactionPreview(sessionId) }
      } catch (error) {
        next = { kind: 'failed', error: errorText(error) }
      }
      if (mine === newest.current) setState(next)
    }
    void read()
    return subscribeCompactionNoteChanged((changed) => void (changed === sessionId && read()))
  }, [sessionId, messageCount])

  return state
}

/** What a compaction of this chat would keep, and what the person wants it to keep. */
export function ContextRail() {
  const { formatMessage } = useIntl()
  const state = useCompactionPreview()
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-6 overflow-y-auto p-4 text-qv-body wrap-anywhere">
      {state.kind === 'loading' && <p className={typeScale.meta}>{formatMessage(messages.loading)}</p>}
      {state.kind === 'failed' && (
        <p data-testid="context-rail-failed" className={cn(toneText.err)}>
          {formatMessage(messages.loadFailed, { error: state.error })}
        </p>
      )}
      {state.kind === 'ready' && (
        <>
          <KeptSection preview={state.preview} />
          <WritesSection preview={state.preview} />
          <AlwaysHereSection preview={state.preview} />
          <NoteSections />
          <LastKeptSection preview={state.preview} />
        </>
      )}
    </div>
  )
}
