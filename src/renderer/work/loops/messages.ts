import { defineMessages } from '../../../i18n/define-messages.ts'

export const loopPillMessages = defineMessages({
  open: { id: 'loops.pill.open', defaultMessage: "Show this chat's loop — {label}" },
  running: { id: 'loops.pill.running', defaultMessage: 'Tick {n} running · {elapsed}' },
  checking: { id: 'loops.pill.checking', defaultMessage: 'Checking · {elapsed}' },
  next: { id: 'loops.pill.next', defaultMessage: 'Next tick {time}' },
  startsNow: { id: 'loops.pill.startsNow', defaultMessage: 'Next tick starts now' },
  afterYourTurn: { id: 'loops.pill.afterYourTurn', defaultMessage: 'Next tick after your turn' },
  afterReviewers: { id: 'loops.pill.afterReviewers', defaultMessage: "Next tick after Vesk's check of tick {n}" },
  afterWayHeld: { id: 'loops.pill.afterWayHeld', defaultMessage: 'Next tick after {node} finishes answering you' },
  couldNotStart: { id: 'loops.pill.couldNotStart', defaultMessage: 'Next tick could not start' },
  waitingYou: { id: 'loops.pill.waitingYou', defaultMessage: 'Loop waiting for you' },
  needsYou: { id: 'loops.pill.needsYou', defaultMessage: 'Loop needs you' },
  paused: { id: 'loops.pill.paused', defaultMessage: 'Loop paused' },
  ended: { id: 'loops.pill.ended', defaultMessage: 'Loop ended' },
  elsewhere: { id: 'loops.pill.elsewhere', defaultMessage: 'Looping in another window' },
  unreadable: { id: 'loops.pill.unreadable', defaultMessage: 'Loop unreadable' },
})

export const loopStatusMessages = defineMessages({
  running: { id: 'loops.status.running', defaultMessage: 'Running' },
  checking: { id: 'loops.status.checking', defaultMessage: 'Checking' },
  waiting: { id: 'loops.status.waiting', defaultMessage: 'Waiting' },
  waitingTurn: { id: 'loops.status.waitingTurn', defaultMessage: 'Waiting for your turn' },
  waitingYou: { id: 'loops.status.waitingYou', defaultMessage: 'Waiting for you' },
  needsYou: { id: 'loops.status.needsYou', defaultMessage: 'Needs you' },
  paused: { id: 'loops.status.paused', defaultMessage: 'Paused' },
  ended: { id: 'loops.status.ended', defaultMessage: 'Ended' },
  elsewhere: { id: 'loops.status.elsewhere', defaultMessage: 'In another window' },
})

export const loopRailMessages = defineMessages({
  tabLoop: { id: 'loops.rail.tabLoop', defaultMessage: 'Loop' },
  closeLoop: { id: 'loops.rail.closeLoop', defaultMessage: 'Close the loop panel' },
})

export const loopHeaderMessages = defineMessages({
  tick: { id: 'loops.header.tick', defaultMessage: 'tick {n}' },
  tickOf: { id: 'loops.header.tickOf', defaultMessage: 'tick {n} of {k}' },
  since: { id: 'loops.header.since', defaultMessage: 'since {time}' },
  tokens: { id: 'loops.header.tokens', defaultMessage: '{tokens} tokens' },
  check: { id: 'loops.header.check', defaultMessage: 'Check: {command}' },
  noCheck: {
    id: 'loops.header.noCheck',
    defaultMessage: 'No check — the loop ends when Vesk reports done or you stop it',
  },
  stateFile: { id: 'loops.header.stateFile', defaultMessage: 'State file: {path}' },
  stateFileNotWritten: { id: 'loops.header.stateFileNotWritten', defaultMessage: 'not written yet' },
  stateFileUnreadable: { id: 'loops.header.stateFileUnreadable', defaultMessage: 'could not be read: {error}' },
  open: { id: 'loops.header.open', defaultMessage: 'Open' },
})

export const loopControlMessages = defineMessages({
  tickNow: { id: 'loops.control.tickNow', defaultMessage: 'Run a tick now' },
  tickAlreadyRunning: { id: 'loops.control.tickAlreadyRunning', defaultMessage: 'A tick is already running' },
  pause: { id: 'loops.control.pause', defaultMessage: 'Pause' },
  resume: { id: 'loops.control.resume', defaultMessage: 'Resume' },
  resumeOneTick: { id: 'loops.control.resumeOneTick', defaultMessage: 'Resume — run one tick now' },
  stopLoop: { id: 'loops.control.stopLoop', defaultMessage: 'Stop loop' },
  edit: { id: 'loops.control.edit', defaultMessage: 'Edit' },
  stopCheck: { id: 'loops.control.stopCheck', defaultMessage: 'Stop check' },
  runNextTick: { id: 'loops.control.runNextTick', defaultMessage: 'Run next tick' },
  showInChat: { id: 'loops.control.showInChat', defaultMessage: 'Show in chat' },
  goToQuestion: { id: 'loops.control.goToQuestion', defaultMessage: 'Go to the question' },
  startNewLoop: { id: 'loops.control.startNewLoop', defaultMessage: 'Start a new loop' },
  startLoop: { id: 'loops.control.startLoop', defaultMessage: 'Start a loop' },
  refused: { id: 'loops.control.refused', defaultMessage: 'Vesk refused: {reason}' },
})

export const loopStopMessages = defineMessages({
  title: { id: 'loops.stop.title', defaultMessage: 'Stop the loop?' },
  running: { id: 'loops.stop.running', defaultMessage: 'Tick {n} stops now and keeps what it did.' },
  idle: { id: 'loops.stop.idle', defaultMessage: 'No tick runs after tick {n}.' },
  beforeFirst: { id: 'loops.stop.beforeFirst', defaultMessage: 'It ends before its first tick.' },
  keep: { id: 'loops.stop.keep', defaultMessage: 'Keep running' },
})

export const loopPanelMessages = defineMessages({
  now: { id: 'loops.panel.now', defaultMessage: 'Now' },
  ticks: { id: 'loops.panel.ticks', defaultMessage: 'Ticks' },
  noTicks: { id: 'loops.panel.noTicks', defaultMessage: 'No tick has ended yet.' },
  unreadable: { id: 'loops.panel.unreadable', defaultMessage: 'The loop record could not be read: {error}' },
  statusUnreadable: {
    id: 'loops.panel.statusUnreadable',
    defaultMessage: "The loop's status could not be read: {error}",
  },
})

export const loopEmptyMessages = defineMessages({
  title: { id: 'loops.empty.title', defaultMessage: 'No loop in this chat.' },
  body: {
    id: 'loops.empty.body',
    defaultMessage:
      'A loop runs a goal again and again here, on a schedule or when Vesk decides. Start one from the Loop button, with {command}, or with "Loop this" on a message.',
  },
})

export const tickChipMessages = defineMessages({
  progress: { id: 'loops.tick.chip.progress', defaultMessage: 'Progress' },
  done: { id: 'loops.tick.chip.done', defaultMessage: 'Done' },
  goalMet: { id: 'loops.tick.chip.goalMet', defaultMessage: 'Goal met' },
  blocked: { id: 'loops.tick.chip.blocked', defaultMessage: 'Blocked' },
  asked: { id: 'loops.tick.chip.asked', defaultMessage: 'Asked you' },
  failed: { id: 'loops.tick.chip.failed', defaultMessage: 'Failed' },
  noReport: { id: 'loops.tick.chip.noReport', defaultMessage: 'No report' },
  stalled: { id: 'loops.tick.chip.stalled', defaultMessage: 'Stalled' },
  yielded: { id: 'loops.tick.chip.yielded', defaultMessage: 'Yielded' },
  stoppedByYou: { id: 'loops.tick.chip.stoppedByYou', defaultMessage: 'Stopped by you' },
})

export const loopTickMessages = defineMessages({
  when: { id: 'loops.tick.when', defaultMessage: '{time} · {duration}' },
  yielded: { id: 'loops.tick.yielded', defaultMessage: 'Yielded to your turn in "{chat}"' },
  failed: { id: 'loops.tick.failed', defaultMessage: 'Failed: {error}' },
  noReport: { id: 'loops.tick.noReport', defaultMessage: 'Ended without a loop report' },
  lastWords: { id: 'loops.tick.lastWords', defaultMessage: 'Its last words: "{line}"' },
  asked: { id: 'loops.tick.asked', defaultMessage: 'Asked you: "{question}"' },
  answered: { id: 'loops.tick.answered', defaultMessage: 'You answered: "{answer}"' },
  stoppedByYou: { id: 'loops.tick.stoppedByYou', defaultMessage: 'You stopped this tick.' },
  removed: { id: 'loops.tick.removed', defaultMessage: "This tick's messages were removed by an edit" },
  quiet: { id: 'loops.tick.quiet', defaultMessage: '{time} · no write or edit outside the state file · {nextStep}' },
  files: { id: 'loops.tick.files', defaultMessage: 'Written or edited by Vesk' },
  noFiles: { id: 'loops.tick.noFiles', defaultMessage: 'Vesk wrote or edited no file in this tick.' },
  checkPassed: { id: 'loops.tick.checkPassed', defaultMessage: 'Check {command} passed' },
  checkExited: { id: 'loops.tick.checkExited', defaultMessage: 'Check {command} exited {code}' },
  checkExitedTail: { id: 'loops.tick.checkExitedTail', defaultMessage: 'Check {command} exited {code} — "{line}"' },
  checkCouldNotRun: { id: 'loops.tick.checkCouldNotRun', defaultMessage: 'Check {command} could not run: {error}' },
  checkRunning: { id: 'loops.tick.checkRunning', defaultMessage: 'Checking {command}…' },
  checkNoExit: { id: 'loops.tick.checkNoExit', defaultMessage: 'Check {command} ended without an exit code' },
  openLog: { id: 'loops.tick.openLog', defaultMessage: 'Open log' },
  next: { id: 'loops.tick.next', defaultMessage: 'Next: {step}' },
  selfPaced: { id: 'loops.tick.selfPaced', defaultMessage: 'Vesk chose {interval}: "{reason}"' },
  selfPacedNoReason: { id: 'loops.tick.selfPacedNoReason', defaultMessage: 'Vesk chose {interval} and gave no reason' },
  on: { id: 'loops.tick.on', defaultMessage: 'on {node}' },
  tokens: { id: 'loops.tick.tokens', defaultMessage: '{tokens} tokens' },
  expand: { id: 'loops.tick.expand', defaultMessage: 'Show tick {n}' },
  collapse: { id: 'loops.tick.collapse', defaultMessage: 'Hide tick {n}' },
})

export const loopChipMessages = defineMessages({
  loop: { id: 'loops.composer.loop', defaultMessage: 'Loop' },
  loopTitle: {
    id: 'loops.composer.loopTitle',
    defaultMessage: "Run this chat's goal again and again — each run is a tick",
  },
  swarmBuild: {
    id: 'loops.composer.swarmBuild',
    defaultMessage:
      'Loops run chat turns. This chat builds with the swarm — every tick would start a full build. Use Voruv Ozod for recurring builds.',
  },
})

export const loopReplyMessages = defineMessages({
  neither: { id: 'loops.reply.neither', defaultMessage: 'The loop runner answered with neither a loop nor a refusal.' },
  noLoop: { id: 'loops.reply.noLoop', defaultMessage: 'No loop in this chat. Use {command} or the Loop button.' },
  statusTick: { id: 'loops.reply.statusTick', defaultMessage: 'Loop: {goal} · {sentence} · tick {n}' },
  status: { id: 'loops.reply.status', defaultMessage: 'Loop: {goal} · {sentence}' },
  tickNow: { id: 'loops.reply.tickNow', defaultMessage: 'Tick {n} starts now.' },
  resumedAt: { id: 'loops.reply.resumedAt', defaultMessage: 'Loop resumed — next tick {time}.' },
  resumedUnreadable: {
    id: 'loops.reply.resumedUnreadable',
    defaultMessage: 'Loop resumed. Its next tick could not be read: {error}',
  },
  resumedSentence: { id: 'loops.reply.resumedSentence', defaultMessage: 'Loop resumed. {sentence}' },
  pausedAfter: { id: 'loops.reply.pausedAfter', defaultMessage: 'Loop paused after tick {n}.' },
  stoppedAfter: { id: 'loops.reply.stoppedAfter', defaultMessage: 'Loop stopped after tick {n}.' },
  pausedBefore: { id: 'loops.reply.pausedBefore', defaultMessage: 'Loop paused before its first tick.' },
  stoppedBefore: { id: 'loops.reply.stoppedBefore', defaultMessage: 'Loop stopped before its first tick.' },
  statusUnreadable: { id: 'loops.reply.statusUnreadable', defaultMessage: 'its status could not be read: {error}' },
})
