import type { WebContents } from 'electron'
import type { TurnInFlight } from '../../shared/channels.ts'

/** The pages that ever reported a turn, in that order, with what they reported last. */
const reports = new Map<number, { page: WebContents; turns: TurnInFlight[] }>()

const isTurnList = (turns: unknown): turns is TurnInFlight[] =>
  Array.isArray(turns) &&
  turns.every(
    (turn) =>
      typeof turn?.sessionId === 'string' && (turn.sessionName === null || typeof turn.sessionName === 'string'),
  )

/** Keeps a page's complete list for as long as the page lives. A malformed one changes nothing. */
export function keepTurns(page: WebContents, turns: unknown, onPageGone: () => void): boolean {
  if (!isTurnList(turns)) return false
  const { id } = page
  if (!reports.has(id))
    page.once('destroyed', () => {
      reports.delete(id)
      onPageGone()
    })
  reports.set(id, { page, turns })
  return true
}

export const turnsOfPage = (page: WebContents): TurnInFlight[] => reports.get(page.id)?.turns ?? []

export const turnsOfPages = (pageIds: ReadonlySet<number>): TurnInFlight[] =>
  [...reports.values()].flatMap(({ page, turns }) => (pageIds.has(page.id) ? turns : []))

/** Another page whose chat the session's turn runs in. */
export const otherPageWithTurn = (sessionId: string, pageId: number): WebContents | undefined =>
  [...reports.values()].find(
    ({ page, turns }) => page.id !== pageId && turns.some((turn) => turn.sessionId === sessionId),
  )?.page
