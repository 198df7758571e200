import type { IntlShape } from 'react-intl'
import { formatElapsed } from '../../../shared/time/durations.ts'
import { backgroundWorkLabel } from '../../engine/activity/background-work.ts'
import type { BackgroundWorkKind } from '../../engine/activity/session-activity.ts'
import { sessionLabel } from '../../engine/activity/session-labels.ts'
import { busyInMessages, chatServedByMessages, turnWaitMessages } from './messages.ts'

/** Why a chat has to wait for whoever serves it. */

/** Another Mac that served the chat is gone: it said so, or has not answered for a while. */
export type PeerGone = { because: 'said-quit' } | { because: 'silent'; lostSinceMs: number }

export function peerGoneText({ formatMessage, locale }: IntlShape, peer: string, gone: PeerGone): string {
  const isSilent = gone.because === 'silent'
  const time = isSilent
    ? new Intl.DateTimeFormat(locale, { hour: 'numeric', minute: '2-digit' }).format(gone.lostSinceMs)
    : ''
  return formatMessage(chatServedByMessages.peerGone, { because: isSilent ? 'silent' : 'quit', peer, time })
}

/** The one other chat that the engine works for. */
export interface BusyIn {
  sessionId: string
  sessionName: string
  work: BackgroundWorkKind | null
  elapsedS: number | null
}

const elapsedText = (seconds: number | null) => (seconds === null ? 'none' : formatElapsed(seconds))

export function busyInHeadline(intl: IntlShape, { sessionId, sessionName, work, elapsedS }: BusyIn): string {
  const name = sessionName && sessionLabel(sessionId, sessionName)
  const elapsed = elapsedText(elapsedS)
  if (work && name)
    return intl.formatMessage(busyInMessages.backgroundHeadline, {
      name,
      work: backgroundWorkLabel(intl, work),
      elapsed,
    })
  return intl.formatMessage(busyInMessages.headline, { named: name ? 'yes' : 'no', name, elapsed })
}

/** A turn waits for memory, or for stopped requests to leave the engine. */
export type TurnWait = { kind: 'room' } | { kind: 'leaving'; rows: number; sinceStopS: number | null }

export function turnWaitText({ formatMessage }: IntlShape, wait: TurnWait): string {
  if (wait.kind === 'room') return formatMessage(turnWaitMessages.room)
  return formatMessage(turnWaitMessages.leaving, { rows: wait.rows, since: elapsedText(wait.sinceStopS) })
}
