import type { WebContents } from 'electron'
import type { TurnInFlight } from '../../shared/channels.ts'
import { oncePageGone } from '../reach.ts'

/** For so long after its turn, the engine may still be told of as working on a session. */
const SETTLING_MS = 10_000

/** When pages last heard the end of a session's turn. */
const ended = new Map<string, number>()

/** The pages that ever reported a turn, in that order, with what they reported last. */
const reports = new Map<number, { page: WebContents; turns: TurnInFlight[] }>()

const isTurnList = (turns: unknown): turns is TurnInFlight[] =>
  Array.isArray(turns) &&
  turns.every(
    (turn) =>
      typeof turn?.sessionId === 'string' && (turn.sessionName === null || typeof turn.sessionName === 'string'),
  )

/**
 * Keeps a page's complete list for as long as the page lives. A malformed one changes nothing. `onPageGone` gets the last.
 */
export function keepTurns(page: WebContents, turns: unknown, onPageGone: (left: TurnInFlight[]) => void): boolean {
  if (!isTurnList(turns)) return false
  const { id } = page
  if (!reports.has(id))
    oncePageGone(page, () => {
      const left = turnsOfPage(page)
      noteEnds(page, [])
      reports.delete(id)
      onPageGone(left)
    })
  noteEnds(page, turns)
  reports.set(id, { page, turns })
  return true
}

function noteEnds(page: WebContents, left: TurnInFlight[]): void {
  for (const { sessionId } of turnsOfPage(page))
    if (!left.some((turn) => turn.sessionId === sessionId)) ended.set(sessionId, Date.now())
}

export const turnsOfPage = (page: WebContents): TurnInFlight[] => reports.get(page.id)?.turns ?? []

export const turnsOfPages = (pageIds: ReadonlySet<number>): TurnInFlight[] =>
  [...reports.values()].flatMap(({ page, turns }) => (pageIds.has(page.id) ? turns : []))

/** Another page whose chat the session's turn runs in. */
export const otherPageWithTurn = (sessionId: string, pageId: number): WebContents | undefined =>
  [...reports.values()].find(
    ({ page, turns }) => page.id !== pageId && turns.some((turn) => turn.sessionId === sessionId),
  )?.page

/** Whether the engine works on a session because a page has asked it to. */
export const isTurnOfPages = (sessionId: string): boolean =>
  Date.now() - (ended.get(sessionId) ?? 0) < SETTLING_MS ||
  [...reports.values()].some(({ turns }) => turns.some((turn) => turn.sessionId === sessionId))
