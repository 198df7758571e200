import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { Strategy } from '../../../shared/protocol/nodes.ts'
import type { NodeStatusRead } from '../../serving/nodes/node-status-read.ts'
import { tryNodesWrite } from '../../serving/nodes/try-nodes-write.ts'
import { StrategyEditor } from './editor/strategy-editor.tsx'
import { strategyListMessages as messages } from './messages.ts'
import { withSavedDraft } from './strategy-changes.ts'

type Props = Omit<ComponentProps<typeof StrategyEditor>, 'busy' | 'refusals' | 'onSave'> & {
  store: NodeStatusRead
  /** The write has ended, also when the editor was closed before it did. */
  onOutcome: (id: string, refusals: string[] | null) => void
}

/** One opening of the editor, with its save. */
export function StrategyEditing({ store, onOutcome, ...editor }: Props) {
  const { formatMessage: say } = useIntl()
  const [busy, setBusy] = useState(false)
  const [refusals, setRefusals] = useState<string[]>([])
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function save(draft: Strategy) {
    if (store.kind === 'failed') setRefusals([`${say(messages.readFailed)}: ${store.error}`])
    if (store.kind !== 'read') return
    setBusy(true)
    const { id, config } = withSavedDraft(store.read.config, draft, !editor.stored)
    const refused = await tryNodesWrite(config, say(messages.actionFailed))
    setBusy(false)
    if (refused && isOpen.current) return setRefusals(refused)
    onOutcome(id, refused)
    if (isOpen.current) editor.onClose()
  }

  return <StrategyEditor {...editor} busy={busy} refusals={refusals} onSave={save} />
}
