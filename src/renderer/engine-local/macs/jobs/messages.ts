import { defineMessages } from '../../../../i18n/define-messages.ts'

export const macLoadMessages = defineMessages({
  own: { id: 'macLoad.own', defaultMessage: 'Own use' },
  ownLine: { id: 'macLoad.ownLine', defaultMessage: '{user} · cpu {cpu} · memory {mem} used · gpu {gpu}' },
  inference: { id: 'macLoad.inference', defaultMessage: 'AI inference' },
  inferenceLine: {
    id: 'macLoad.inferenceLine',
    defaultMessage:
      '{engine, plural, one {# engine request} other {# engine requests}} · {slots, plural, one {# router slot} other {# router slots}}',
  },
  jobs: { id: 'macLoad.jobs', defaultMessage: 'Jobs' },
  jobsLine: {
    id: 'macLoad.jobsLine',
    defaultMessage: '{live, plural, =0 {No job running} one {# job running} other {# jobs running}}',
  },
  jobsWaiting: {
    id: 'macLoad.jobsWaiting',
    defaultMessage:
      '{waiting, plural, one {# job waiting for a Mac with room} other {# jobs waiting for a Mac with room}}',
  },
  userActive: { id: 'macLoad.userActive', defaultMessage: 'Someone is using it' },
  userIdle: { id: 'macLoad.userIdle', defaultMessage: 'Idle {idle}' },
  stateWaiting: { id: 'macLoad.stateWaiting', defaultMessage: 'Waiting, #{position} in line' },
  stateCancelling: { id: 'macLoad.stateCancelling', defaultMessage: 'Cancelling…' },
  cancelTitle: { id: 'macLoad.cancelTitle', defaultMessage: 'Cancel job {id}?' },
  cancelJob: { id: 'macLoad.cancelJob', defaultMessage: 'Cancel job' },
  cancelQueuedBody: {
    id: 'macLoad.cancelQueuedBody',
    defaultMessage: 'This takes the job out of the queue on {mac}. It never starts.',
  },
  keepWaiting: { id: 'macLoad.keepWaiting', defaultMessage: 'Keep waiting' },
  cancelBody: {
    id: 'macLoad.cancelBody',
    defaultMessage: 'This stops the job on {mac} and every process it started. What it already wrote stays in its log.',
  },
  keepRunning: { id: 'macLoad.keepRunning', defaultMessage: 'Keep running' },
  saveFailed: { id: 'macLoad.saveFailed', defaultMessage: 'Not saved: {reason}' },
  noLoad: { id: 'macLoad.noLoad', defaultMessage: 'Its Vesk does not report load yet (an older build).' },
  benchmark: { id: 'macLoad.benchmark', defaultMessage: 'Benchmark running: {why}' },
  jobFrom: { id: 'macLoad.jobFrom', defaultMessage: '{kind} from {origin}' },
  refusalLine: { id: 'macLoad.refusalLine', defaultMessage: '{mac}: {reason}' },
  dialogTitle: { id: 'macLoad.dialogTitle', defaultMessage: 'Job {id}' },
  state: { id: 'macLoad.state', defaultMessage: 'State' },
  placedOn: { id: 'macLoad.placedOn', defaultMessage: 'Placed on' },
  placedOnValue: { id: 'macLoad.placedOnValue', defaultMessage: '{mac} as {id}' },
  kind: { id: 'macLoad.kind', defaultMessage: 'Kind' },
  origin: { id: 'macLoad.origin', defaultMessage: 'Sent from' },
  started: { id: 'macLoad.started', defaultMessage: 'Started' },
  ended: { id: 'macLoad.ended', defaultMessage: 'Ended' },
  exit: { id: 'macLoad.exit', defaultMessage: 'Exit code' },
  reason: { id: 'macLoad.reason', defaultMessage: 'Why' },
  queueRefusals: { id: 'macLoad.queueRefusals', defaultMessage: 'Why each Mac said no' },
  queueNoTry: { id: 'macLoad.queueNoTry', defaultMessage: 'Not offered to any Mac yet: a job ahead of it is waiting.' },
  log: { id: 'macLoad.log', defaultMessage: 'Log' },
  logEmpty: { id: 'macLoad.logEmpty', defaultMessage: 'Nothing written yet.' },
  close: { id: 'macLoad.close', defaultMessage: 'Close' },
  settingsTitle: { id: 'macLoad.settingsTitle', defaultMessage: 'Jobs from other Macs' },
  allowJobs: { id: 'macLoad.allowJobs', defaultMessage: 'Run jobs other Macs send' },
  allowJobsHint: {
    id: 'macLoad.allowJobsHint',
    defaultMessage:
      'Shell commands and prompts, as many heavy jobs as this Mac has slots and memory for, killed when they pass the memory floor. Takes effect at once.',
  },
  strategyReadOnly: {
    id: 'macLoad.strategyReadOnly',
    defaultMessage: 'Where my jobs run: {choice}. Change it in Nodes, Strategies, “{card}”.',
  },
  strategyReadFailed: { id: 'macLoad.strategyReadFailed', defaultMessage: 'not read ({reason})' },
  strategyUnread: { id: 'macLoad.strategyUnread', defaultMessage: 'not read yet' },
  policy: { id: 'macLoad.policy', defaultMessage: 'While someone uses this Mac' },
  policyAllow: { id: 'macLoad.policy.allow', defaultMessage: 'Take jobs' },
  policyRefuse: { id: 'macLoad.policy.refuse', defaultMessage: 'Refuse jobs' },
  policyHint: {
    id: 'macLoad.policyHint',
    defaultMessage:
      'Busy means measured: memory above the floor, free heavy slots, load per core. Someone at the keyboard only breaks ties.',
  },
  idleS: { id: 'macLoad.idleS', defaultMessage: 'Counts as idle after (seconds)' },
  minFree: { id: 'macLoad.minFree', defaultMessage: 'Memory floor (% kept free)' },
  reconnectHint: {
    id: 'macLoad.reconnectHint',
    defaultMessage: 'The policy and the memory floor apply after Link reconnects.',
  },
  strategy: { id: 'macLoad.strategy', defaultMessage: 'Where my jobs run' },
  strategySelfish: { id: 'macLoad.strategy.selfish', defaultMessage: 'Other Macs first' },
  strategyHintSelfish: {
    id: 'macLoad.strategyHint.selfish',
    defaultMessage:
      'Runs on the other Mac with the most room, else on this Mac, else waits in line. Keeps this Mac free.',
  },
  strategyLocalFirst: { id: 'macLoad.strategy.localFirst', defaultMessage: 'My Mac first' },
  strategyHintLocalFirst: {
    id: 'macLoad.strategyHint.localFirst',
    defaultMessage: 'Runs on this Mac when it has room, else on the other Mac with the most room, else waits in line.',
  },
})

export const runJobMessages = defineMessages({
  title: { id: 'runJob.title', defaultMessage: 'Run a job on…' },
  none: {
    id: 'runJob.none',
    defaultMessage:
      'None of your Macs takes jobs now. Turn on “Run jobs other Macs send” on the Mac that should run them.',
  },
  target: { id: 'runJob.target', defaultMessage: 'Run on' },
  best: { id: 'runJob.best', defaultMessage: 'Best Mac' },
  jobsOff: { id: 'runJob.jobsOff', defaultMessage: 'jobs are off on this Mac' },
  ranking: { id: 'runJob.ranking', defaultMessage: 'Best now: {macs}' },
  noPlace: { id: 'runJob.noPlace', defaultMessage: 'No Mac can take this job right now.' },
  verdictLine: { id: 'runJob.verdictLine', defaultMessage: '{mac}: {verdict}' },
  willQueue: {
    id: 'runJob.willQueue',
    defaultMessage:
      'No Mac has room right now. Run it and it waits in line on this Mac, then starts on the first Mac that has room.',
  },
  refusal: { id: 'runJob.refusal', defaultMessage: '{mac}: {reason}' },
  kind: { id: 'runJob.kind', defaultMessage: 'Kind' },
  kindShell: { id: 'runJob.kindShell', defaultMessage: 'Shell command' },
  kindPrompt: { id: 'runJob.kindPrompt', defaultMessage: 'Prompt' },
  command: { id: 'runJob.command', defaultMessage: '{kind, select, shell {Command} other {Prompt}}' },
  heavy: { id: 'runJob.heavy', defaultMessage: 'Heavy job' },
  heavyHint: {
    id: 'runJob.heavyHint',
    defaultMessage: 'A Mac runs as many heavy jobs (builds, renders, training) as it has slots and memory for.',
  },
  mem: { id: 'runJob.mem', defaultMessage: 'Memory it needs (GB, optional)' },
  timeout: { id: 'runJob.timeout', defaultMessage: 'Time limit (seconds, optional)' },
  close: { id: 'runJob.close', defaultMessage: 'Close' },
  submit: { id: 'runJob.submit', defaultMessage: 'Run job' },
  refused: { id: 'runJob.refused', defaultMessage: 'Not sent: {reason}' },
  inUse: { id: 'runJob.inUse', defaultMessage: '{name} (in use)' },
})
