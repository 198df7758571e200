import type { DeskAsk, DeskDraft } from '../../../../shared/agent-desk/desk-records.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { useDeskAction } from '../use-desk-action.ts'

/** The decisions about one item, one at a time. It stays listed until the desk has read them, and can be decided otherwise. */
export function useDecision(dir: string, item: DeskAsk | DeskDraft) {
  const { id = '' } = item
  const { act, isRunning, error } = useDeskAction(dir, id)
  /** `name` is what its button says. */
  const decide = (name: string, decision: string, text = ''): Promise<boolean> =>
    // What goes wrong is told beside the item.
    act(name, () => window.desktopBridge.vevevWorkDecide(dir, id, decision, text, item)).catch(() => false)
  return { decide, busy: isRunning, error: error === undefined ? undefined : errorText(error) }
}
