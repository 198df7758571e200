import { defineMessages } from 'react-intl'

export const jobsMessages = {
  ...defineMessages({
    title: { id: 'supervisor.jobs.title', defaultMessage: 'Jobs' },
    subtitle: {
      id: 'supervisor.jobs.subtitle',
      defaultMessage:
        'Every job the Supervisor holds, read from the engine. Green comes only from a passing proof row.',
    },
    levelsNote: {
      id: 'supervisor.jobs.levelsNote',
      defaultMessage: 'Levels describe the evidence the engine saw. They do not predict that the work is right.',
    },
    refresh: { id: 'supervisor.jobs.refresh', defaultMessage: 'Refresh' },
    empty: { id: 'supervisor.jobs.empty', defaultMessage: 'No jobs yet' },
    emptyBody: {
      id: 'supervisor.jobs.emptyBody',
      defaultMessage: 'A job appears here when the Dovuziva or `qva sv job create` seals its contract.',
    },
    'work.label': { id: 'supervisor.jobs.work.label', defaultMessage: 'Work signal' },
    'work.working': { id: 'supervisor.jobs.work.working', defaultMessage: 'Working' },
    'work.idle': { id: 'supervisor.jobs.work.idle', defaultMessage: 'Idle' },
    notMeasuredLine: {
      id: 'supervisor.jobs.notMeasuredLine',
      defaultMessage: 'Not measured: no declared check has run yet.',
    },
    checksPassed: { id: 'supervisor.jobs.checksPassed', defaultMessage: 'Declared checks passed' },
    allGreen: { id: 'supervisor.jobs.allGreen', defaultMessage: 'Every required check has a passing proof row' },
    modelSaysNote: {
      id: 'supervisor.jobs.modelSaysNote',
      defaultMessage: 'The model’s own number. No level is read from it.',
    },
    modelSaysNone: { id: 'supervisor.jobs.modelSaysNone', defaultMessage: 'Model says nothing' },
    holding: { id: 'supervisor.jobs.holding', defaultMessage: 'What’s holding it back' },
    nothingHolding: { id: 'supervisor.jobs.nothingHolding', defaultMessage: 'Nothing the engine can see.' },
    raise: { id: 'supervisor.jobs.raise', defaultMessage: 'What would raise it' },
    nothingRaise: { id: 'supervisor.jobs.nothingRaise', defaultMessage: 'Every declared check already passed.' },
    evidence: { id: 'supervisor.jobs.evidence', defaultMessage: 'Evidence detail' },
    checks: { id: 'supervisor.jobs.checks', defaultMessage: 'Checks' },
    noChecks: { id: 'supervisor.jobs.noChecks', defaultMessage: 'This contract declares no check.' },
    required: { id: 'supervisor.jobs.required', defaultMessage: 'required' },
    locking: { id: 'supervisor.jobs.locking', defaultMessage: 'Locking' },
    parallel: { id: 'supervisor.jobs.parallel', defaultMessage: 'Parallel' },
    takeoverOpen: { id: 'supervisor.jobs.takeoverOpen', defaultMessage: 'Take-over in progress' },
    counters: { id: 'supervisor.jobs.counters', defaultMessage: 'Counters' },
    rided: { id: 'supervisor.jobs.rided', defaultMessage: 'Daviz' },
    'level.proven': { id: 'supervisor.jobs.level.proven', defaultMessage: 'Proven' },
    'level.provenUnbacked': { id: 'supervisor.jobs.level.provenUnbacked', defaultMessage: 'Proven, no proof row' },
    'level.ran': { id: 'supervisor.jobs.level.ran', defaultMessage: 'Ran' },
    'level.looked': { id: 'supervisor.jobs.level.looked', defaultMessage: 'Looked' },
    'level.claimed': { id: 'supervisor.jobs.level.claimed', defaultMessage: 'Claimed' },
    'level.nothingYet': { id: 'supervisor.jobs.level.nothingYet', defaultMessage: 'Nothing yet' },
    'level.pending': { id: 'supervisor.jobs.level.pending', defaultMessage: 'Pending' },
    'level.failed': { id: 'supervisor.jobs.level.failed', defaultMessage: 'Failed' },
    grantOpen: { id: 'supervisor.jobs.grantOpen', defaultMessage: 'Grant a take-over' },
    grantTitle: { id: 'supervisor.jobs.grantTitle', defaultMessage: 'Let the Dovuziva write these paths itself' },
    grantBody: {
      id: 'supervisor.jobs.grantBody',
      defaultMessage:
        'Vesk’s session stops, the grant is recorded with your click, and the job is checked again when it ends.',
    },
    grantReason: { id: 'supervisor.jobs.grantReason', defaultMessage: 'Why' },
    grantPaths: { id: 'supervisor.jobs.grantPaths', defaultMessage: 'Paths, one per line' },
    grantCancel: { id: 'supervisor.jobs.grantCancel', defaultMessage: 'Cancel' },
    grantConfirm: { id: 'supervisor.jobs.grantConfirm', defaultMessage: 'Grant it' },
    notMeasured: { id: 'supervisor.jobs.notMeasured', defaultMessage: 'not\nmeasured' },
    noClaim: { id: 'supervisor.jobs.noClaim', defaultMessage: 'no claim,\njob open' },
  }),
  ...defineMessages<{
    loadFailed: { error: string }
    of: { total: number }
    gaugeAria: { reached: number; total: number }
    noClaimLine: { why: string }
    modelSays: { n: number }
    exit: { code: number }
    priority: { p: string }
    takeoverReached: { n: number; nCap: number | string; g: number; gCap: number | string }
    takeoverMeter: { n: number; nCap: number | string; g: number; gCap: number | string }
    heldMemory: { n: number }
    counter: { name: string; count: number; cap: number | string }
    counterNoCap: { name: string; count: number }
    refused: { n: number }
    grantAnswer: { line: string }
  }>({
    loadFailed: { id: 'supervisor.jobs.loadFailed', defaultMessage: 'The engine did not answer: {error}' },
    of: { id: 'supervisor.jobs.of', defaultMessage: 'of {total}' },
    gaugeAria: { id: 'supervisor.jobs.gaugeAria', defaultMessage: '{reached} of {total} declared checks passed' },
    noClaimLine: { id: 'supervisor.jobs.noClaimLine', defaultMessage: 'No claim, job open: {why}' },
    modelSays: { id: 'supervisor.jobs.modelSays', defaultMessage: 'Model says {n} of 3' },
    exit: { id: 'supervisor.jobs.exit', defaultMessage: 'exit {code}' },
    priority: { id: 'supervisor.jobs.priority', defaultMessage: 'Priority {p}' },
    takeoverReached: {
      id: 'supervisor.jobs.takeoverReached',
      defaultMessage: 'Take-over may be requested: nudges {n} (from {nCap}), gate rounds {g} (from {gCap})',
    },
    takeoverMeter: {
      id: 'supervisor.jobs.takeoverMeter',
      defaultMessage: 'Take-over after nudges {n} of {nCap}, gate rounds {g} of {gCap}',
    },
    heldMemory: { id: 'supervisor.jobs.heldMemory', defaultMessage: '{n} memory held' },
    counter: { id: 'supervisor.jobs.counter', defaultMessage: '{name} {count} of {cap}' },
    counterNoCap: { id: 'supervisor.jobs.counterNoCap', defaultMessage: '{name} {count}' },
    refused: { id: 'supervisor.jobs.refused', defaultMessage: '{n} refused' },
    grantAnswer: { id: 'supervisor.jobs.grantAnswer', defaultMessage: 'The engine answered: {line}' },
  }),
}
