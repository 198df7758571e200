import { type ComponentProps, useState } from 'react'
import { useIntl } from 'react-intl'
import type { Strategy } from '../../../shared/protocol/nodes.ts'
import { useIsShown } from '../../foundation/kit/use-is-shown.ts'
import { useKeptFocus } from '../../foundation/kit/use-kept-focus.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import type { NodeStatusRead } from '../../serving/nodes/node-status-read.ts'
import { tryNodesWrite } from '../../serving/nodes/try-nodes-write.ts'
import { editorMessages } from './editor/messages.ts'
import { StrategyEditor } from './editor/strategy-editor.tsx'
import { strategyListMessages as messages } from './messages.ts'
import { withSavedDraft } from './strategy-changes.ts'

type Props = Omit<ComponentProps<typeof StrategyEditor>, 'busy' | 'refusals' | 'onSave'> & {
  store: NodeStatusRead
  /** Also when the editor was closed before the write ended. */
  onSaved: (id: string) => void
}

/** One opening of the editor, with its save. */
export function StrategyEditing({ store, onSaved, ...editor }: Props) {
  const { formatMessage: say } = useIntl()
  const [busy, setBusy] = useState(false)
  const [refusals, setRefusals] = useState<string[]>([])
  const keepFocus = useKeptFocus(busy)
  const isOpen = useIsShown()

  async function save(draft: Strategy) {
    if (store.kind === 'failed') setRefusals([`${say(messages.readFailed)}: ${store.error}`])
    if (store.kind !== 'read') return
    keepFocus()
    setBusy(true)
    const { id, config } = withSavedDraft(store.read.config, draft, !editor.stored)
    const refused = await tryNodesWrite(config, say(messages.actionFailed))
    setBusy(false)
    if (refused && isOpen.current) return setRefusals(refused)
    if (refused) return toastError(say(editorMessages.refused), refused.join(' · '))
    onSaved(id)
    if (isOpen.current) editor.onClose()
  }

  return <StrategyEditor {...editor} busy={busy} refusals={refusals} onSave={save} />
}
