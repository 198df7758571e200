import type { UnseenDesk } from '../../../../shared/agent-desk/desk-reach.ts'
import { createStore } from '../../../stores/create-store.ts'

interface TrustQuestion {
  dir: string
  desk: UnseenDesk
  answer: (isTrusted: boolean) => void
}

/** Questions whether a desk may run. They are shown one after another. */
export const pendingTrustQuestions = createStore<readonly TrustQuestion[]>([])

const askWhetherTrusted = (dir: string, desk: UnseenDesk) =>
  new Promise<boolean>((resolve) => {
    const answer = (isTrusted: boolean) => {
      pendingTrustQuestions.set(pendingTrustQuestions.get().filter((question) => question.answer !== answer))
      resolve(isTrusted)
    }
    pendingTrustQuestions.set([...pendingTrustQuestions.get(), { dir, desk, answer }])
  })

/**
 * Whether the user allows a desk to run in its current state. Asks them if they haven't seen this state yet. If the
 * desk changes in the meantime, they are asked again.
 */
export async function ensureDeskTrusted(dir: string): Promise<boolean> {
  const bridge = window.desktopBridge
  for (;;) {
    const desk = await bridge.vevevWorkUnseen(dir)
    if (!desk) return true
    if (!(await askWhetherTrusted(dir, desk))) return false
    await bridge.vevevWorkTrust(dir, desk.marks)
  }
}
