import { isRecord } from '../../../shared/is-record.ts'
import { readAgain, tellOthers } from '../../engine/reads/reads.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { useBegunAmong } from '../../foundation/begun/use-begun-among.ts'
import { refreshRoster } from './roster.ts'

/** By desk and by what of it they concern: a question, a draft, the notes, or all of it. */
const actions = createBegun()

const subjectOf = (dir: string | null, part = '') => JSON.stringify([dir, part])

/** What the person asks of a desk. */
export function useDeskAction(dir: string | null, part?: string) {
  const { begin, isRunning, error } = useBegun(actions, subjectOf(dir, part))
  /** Answers whether it was done, and rejects with what went wrong. `name` is what its button says. */
  async function act(name: string, work: () => Promise<unknown>): Promise<boolean> {
    const end = await begin({
      failed: name,
      work: async () => {
        const answer = await work()
        const refusal = isRecord(answer) && answer.ok === false ? answer.error : undefined
        if (answer === false || refusal !== undefined)
          throw new Error(refusal ? String(refusal) : 'The action could not be completed.')
        tellOthers('desk')
        await readAgain('desk')
        await refreshRoster()
      },
    })
    if (end?.ok === false) throw end.error
    return end !== undefined
  }
  return { act, isRunning, error }
}

/** How all that was asked of a desk stands. */
export const useDeskActions = (dir: string | null, parts: readonly string[]) =>
  useBegunAmong(
    actions,
    ['', ...parts].map((part) => subjectOf(dir, part)),
  )
