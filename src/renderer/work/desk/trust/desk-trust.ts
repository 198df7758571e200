import type { UnseenDesk } from '../../../../shared/agent-desk/desk-reach.ts'
import { createStore } from '../../../stores/create-store.ts'

interface DeskQuestion {
  dir: string
  desk: UnseenDesk
  answer: (isTrusted: boolean) => void
}

/** The desks about which the person is asked, one after another. */
export const deskQuestions = createStore<readonly DeskQuestion[]>([])

const ask = (dir: string, desk: UnseenDesk) =>
  new Promise<boolean>((resolve) => {
    const answer = (isTrusted: boolean) => {
      deskQuestions.set(deskQuestions.get().filter((question) => question.answer !== answer))
      resolve(isTrusted)
    }
    deskQuestions.set([...deskQuestions.get(), { dir, desk, answer }])
  })

/**
 * Whether a desk may run as it stands there: the person has seen that, or looks at it now. It may change while the
 * question stands; then it is asked anew.
 */
export async function isDeskTrusted(dir: string): Promise<boolean> {
  const bridge = window.desktopBridge
  for (;;) {
    const desk = await bridge.vevevWorkUnseen(dir)
    if (!desk) return true
    if (!(await ask(dir, desk))) return false
    await bridge.vevevWorkTrust(dir, desk.marks)
  }
}
