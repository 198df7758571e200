import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

/** What a loop does now, by the key of the sentence that the engine would say. */
export const LOOP_NOW_MESSAGES = defineMessages<{
  'loops.now.running': { n: string; time: string; elapsed: string }
  'loops.now.runningOn': { n: string; time: string; elapsed: string; node: string }
  'loops.now.checking': { check: string; elapsed: string }
  'loops.now.selfPaced': { time: string; interval: string; reason: string }
  'loops.now.selfPacedNoReason': { time: string; interval: string }
  'loops.now.startsNow': NoValues
  'loops.now.nextAt': { time: string; rel: string }
  'loops.now.dueAfterYourTurn': { next: string; chat: string }
  'loops.now.dueAfterYourMessage': { next: string }
  'loops.now.dueAfterStop': { next: string }
  'loops.now.dueLoadFailed': { next: string; error: string }
  'loops.now.dueSubmitFailed': { next: string; error: string }
  'loops.now.dueAfterReviewers': { next: string; n: string }
  'loops.now.dueWayHeld': { next: string; node: string; chat: string; target: string }
  'loops.now.noDelay': { n: string }
  'loops.now.badDelay': { n: string; given: string }
  'loops.now.asked': { n: string; question: string }
  'loops.now.answerRunning': { n: string }
  'loops.now.elsewhere': NoValues
  'loops.paused.byYou': { n: string }
  'loops.paused.byYouBeforeFirst': NoValues
  'loops.paused.youStoppedTick': { n: string }
  'loops.paused.blocked': { blockedOn: string }
  'loops.paused.checkCouldNotRun': { error: string }
  'loops.paused.sameFailureTwice': { prev: string; n: string; error: string }
  'loops.paused.noReportTwice': { prev: string; n: string }
  'loops.paused.stalled': { n: string; prev: string }
  'loops.paused.closedAt': { time: string; due: number }
  'loops.paused.closed': { due: number }
  'loops.paused.finishingElsewhere': { n: string }
  'loops.ended.goalMet': { check: string; n: string }
  'loops.ended.reportedDone': { n: string }
  'loops.ended.reachedCount': { k: string }
  'loops.ended.stoppedByYou': { n: string }
}>({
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
