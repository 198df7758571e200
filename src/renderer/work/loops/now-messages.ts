import { defineMessages } from '../../../i18n/define-messages.ts'

/**
 * Our sentences for what a loop is doing now. The engine sends the key of one of them, and its own sentence in case we
 * don't have that key.
 */
export const LOOP_NOW_MESSAGES = defineMessages({
  'loops.now.running': { id: 'loops.now.running', defaultMessage: 'Tick {n} · started {time} · {elapsed}' },
  'loops.now.runningOn': {
    id: 'loops.now.runningOn',
    defaultMessage: 'Tick {n} · started {time} · {elapsed} · on {node}',
  },
  'loops.now.checking': { id: 'loops.now.checking', defaultMessage: 'Checking `{check}` · {elapsed}' },
  'loops.now.selfPaced': {
    id: 'loops.now.selfPaced',
    defaultMessage: 'Next tick {time} — Vesk chose {interval}: "{reason}"',
  },
  'loops.now.selfPacedNoReason': {
    id: 'loops.now.selfPacedNoReason',
    defaultMessage: 'Next tick {time} — Vesk chose {interval} and gave no reason',
  },
  'loops.now.startsNow': { id: 'loops.now.startsNow', defaultMessage: 'Next tick starts now' },
  'loops.now.nextAt': { id: 'loops.now.nextAt', defaultMessage: 'Next tick {time} · in {rel}' },
  'loops.now.dueAfterYourTurn': {
    id: 'loops.now.dueAfterYourTurn',
    defaultMessage: 'Tick {next} is due — it starts when your turn in "{chat}" ends',
  },
  'loops.now.dueAfterYourMessage': {
    id: 'loops.now.dueAfterYourMessage',
    defaultMessage: 'Tick {next} is due — it starts after your message here',
  },
  'loops.now.dueAfterStop': {
    id: 'loops.now.dueAfterStop',
    defaultMessage: 'Tick {next} is due — it starts when the answer you stopped here has settled',
  },
  'loops.now.dueLoadFailed': {
    id: 'loops.now.dueLoadFailed',
    defaultMessage: 'Tick {next} is due — this chat could not be opened in the window: {error}',
  },
  'loops.now.dueSubmitFailed': {
    id: 'loops.now.dueSubmitFailed',
    defaultMessage: 'Tick {next} is due — Vesk refused its message: {error}',
  },
  'loops.now.dueAfterReviewers': {
    id: 'loops.now.dueAfterReviewers',
    defaultMessage: "Tick {next} is due — it starts when Vesk's check of tick {n} ends",
  },
  'loops.now.dueWayHeld': {
    id: 'loops.now.dueWayHeld',
    defaultMessage: 'Tick {next} is due — {node} is answering you in "{chat}"; the tick loads {target} after',
  },
  'loops.now.noDelay': { id: 'loops.now.noDelay', defaultMessage: "Tick {n} didn't say when to come back." },
  'loops.now.badDelay': {
    id: 'loops.now.badDelay',
    defaultMessage: `Tick {n} named a delay Vesk can't read: "{given}".`,
  },
  'loops.now.asked': { id: 'loops.now.asked', defaultMessage: 'Tick {n} asked you: "{question}"' },
  'loops.now.answerRunning': {
    id: 'loops.now.answerRunning',
    defaultMessage: 'Your answer to tick {n} is running — the next tick starts after it',
  },
  'loops.now.elsewhere': { id: 'loops.now.elsewhere', defaultMessage: 'This loop runs in another Vesk window.' },
  'loops.paused.byYou': { id: 'loops.paused.byYou', defaultMessage: 'Paused by you after tick {n}.' },
  'loops.paused.byYouBeforeFirst': {
    id: 'loops.paused.byYouBeforeFirst',
    defaultMessage: 'Paused by you before the first tick.',
  },
  'loops.paused.youStoppedTick': { id: 'loops.paused.youStoppedTick', defaultMessage: 'You stopped tick {n}.' },
  'loops.paused.blocked': { id: 'loops.paused.blocked', defaultMessage: 'Blocked — {blockedOn}' },
  'loops.paused.checkCouldNotRun': {
    id: 'loops.paused.checkCouldNotRun',
    defaultMessage: 'The check could not run: {error}',
  },
  'loops.paused.sameFailureTwice': {
    id: 'loops.paused.sameFailureTwice',
    defaultMessage: 'Ticks {prev} and {n} failed the same way: {error}',
  },
  'loops.paused.noReportTwice': {
    id: 'loops.paused.noReportTwice',
    defaultMessage: 'Ticks {prev} and {n} ended without a loop report',
  },
  'loops.paused.stalled': {
    id: 'loops.paused.stalled',
    defaultMessage:
      'Stalled — tick {n} named the same next step as tick {prev} and made no write or edit outside the state file',
  },
  'loops.paused.closedAt': {
    id: 'loops.paused.closedAt',
    defaultMessage: 'Vesk was closed at {time}; {due, plural, one {# tick was due} other {# ticks were due}}.',
  },
  'loops.paused.closed': {
    id: 'loops.paused.closed',
    defaultMessage: 'Vesk was closed; {due, plural, one {# tick was due} other {# ticks were due}}.',
  },
  'loops.paused.finishingElsewhere': {
    id: 'loops.paused.finishingElsewhere',
    defaultMessage: 'Paused — tick {n} is finishing in the other window',
  },
  'loops.ended.goalMet': { id: 'loops.ended.goalMet', defaultMessage: 'Goal met — `{check}` passed after tick {n}' },
  'loops.ended.reportedDone': {
    id: 'loops.ended.reportedDone',
    defaultMessage: 'Vesk reported the goal done after tick {n} — no check was set',
  },
  'loops.ended.reachedCount': { id: 'loops.ended.reachedCount', defaultMessage: 'Reached {k} ticks, as you set' },
  'loops.ended.stoppedByYou': { id: 'loops.ended.stoppedByYou', defaultMessage: 'Stopped by you after tick {n}' },
})
