/** An event in a job's timeline. Its time is relative to the start of the engine. */
type Moment = [minutesAgo: number, kind: string, detail?: object]

/** A job in the form that the supervisor's engine uses. It was never really run. */
export interface SimulatedJob {
  job_id: string
  title: string
  state: string
  checks?: object[]
  confidence?: object
  counters?: object[]
  failed_nudges?: number
  failed_gate_rounds?: number
  contract?: object
  held_memory?: string[]
  rided_lines?: string[]
  work?: object
  timeline?: Moment[]
  /** The number of events before those in the timeline. */
  earlier?: number
}

export const RUNNING_JOB = 'job-7f3a-pickup-slots'

const formatTimeAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toTimeString().slice(0, 5)

const createContract = (effect: string, priority: string) => ({
  labels: { effect, priority },
  takeover: { after_failed_nudges: 3, after_failed_gate_rounds: 2 },
})

const createCheck = (id: string, reads: string, more: object = {}) => ({ id, required: true, reads, ...more })
const provenCheck = (id: string, how: string) => createCheck(id, 'pass', { proof_id: `proof-${id}`, exit: 0, how })

/** Together, these jobs show everything that a job's card can display. */
export const simulatedJobs: SimulatedJob[] = [
  {
    job_id: RUNNING_JOB,
    title: 'Let customers choose when to pick up their order',
    state: 'running',
    checks: [
      provenCheck('types', 'npx tsc --noEmit'),
      createCheck('unit-tests', 'fail', { proof_id: 'proof-unit-3', exit: 1, how: 'node --test' }),
      createCheck('no-monday-slots', 'stale', { proof_id: 'proof-mondays', exit: 0, how: 'node checks/mondays.js' }),
      createCheck('looks-right', 'not run', { required: false, how: 'Somebody looks at the order page' }),
    ],
    confidence: {
      ...{ measured: true, reached: 1, total: 4, claim_made: true, model_says: 3 },
      ...{ proven: 1, ran: 1, looked: 0, claimed: 1, pending: 0, failed: 1 },
      checks: [
        { id: 'types', reads: 'proven' },
        { id: 'unit-tests', reads: { level: 'failed' } },
      ],
      holding: ['“unit-tests” fails: two slots overlap at noon.', '“no-monday-slots” passed before the last edit.'],
      raise: ['Let “unit-tests” pass.', 'Run “no-monday-slots” again.'],
    },
    counters: [
      { name: 'shell calls', count: 41, cap: 120, refused: 2 },
      { name: 'network', count: 5, cap: 5, refused: 0 },
      { name: 'edits', count: 17 },
    ],
    failed_nudges: 1,
    failed_gate_rounds: 1,
    contract: createContract('Locking', 'high'),
    held_memory: ['The bakery is closed on Mondays.'],
    rided_lines: [
      `${formatTimeAgo(110)} busy · 3 files changed · types pass`,
      `${formatTimeAgo(95)} busy · 1 file changed · unit-tests fail (1)`,
      `${formatTimeAgo(80)} idle for 2 min · waits for the model`,
      `${formatTimeAgo(65)} busy · REPEATING edit of src/pickup.js (3 of 4)`,
      `${formatTimeAgo(50)} busy · 2 files changed · unit-tests fail (1)`,
    ],
    work: { verdict: 'working', line: '412 tokens and 1.8 s of CPU in the last two minutes', signal: 'tokens' },
    earlier: 38,
    timeline: [
      [118, 'wake_delivered', { state: 'running' }],
      [117, 'steer_sent', { text: 'Keep the slots in src/pickup.js, next to firstPickup.' }],
      [96, 'proof_recorded', { by: 'check', validator: 'types', verdict: 'pass' }],
      [95, 'proof_recorded', { by: 'check', validator: 'unit-tests', verdict: 'fail' }],
      [81, 'nudge_sent', { text: 'The job is still open: unit-tests has not passed.' }],
      [64, 'rided_trip', { detector: 'REPEATING', detail: 'the same edit of src/pickup.js three times in a row' }],
      [63, 'wake_delivered', { state: 'running' }],
      [60, 'takeover_refused', { reason: 'Only one nudge has failed.' }],
      [42, 'proof_recorded', { by: 'verdict', validator: 'looks-right', verdict: 'unclear' }],
      [31, 'proof_recorded', { by: 'check', validator: 'unit-tests', verdict: 'fail' }],
      [14, 'wake_delivered', { state: 'running' }],
      [
        12,
        'steer_sent',
        {
          text: 'Two slots overlap at noon. Write a failing test before you change the code again. Don’t change the opening hours: they’re correct.',
        },
      ],
    ],
  },
  {
    job_id: 'job-2c91-holiday-hours',
    title: 'Work out the opening hours of the holidays',
    state: 'stalled',
    checks: [
      createCheck('unit-tests', 'error', { exit: 137, how: 'node --test' }),
      createCheck('holidays-listed', 'not run'),
    ],
    confidence: {
      ...{ measured: true, reached: 0, total: 2, claim_made: false, claimed: 1, failed: 1 },
      holding: ['No tool has run for 22 minutes.', '“unit-tests” was killed.'],
      raise: ['Give “unit-tests” enough time to finish.'],
    },
    failed_nudges: 3,
    failed_gate_rounds: 1,
    contract: createContract('parallel', 'normal'),
    work: { verdict: 'idle', line: 'no tokens, no CPU and no output', idle_min: 22 },
    timeline: [
      [58, 'nudge_sent', { text: 'Continue, or say what you’re waiting for.' }],
      [47, 'nudge_sent', { text: 'Continue, or say what you’re waiting for.' }],
      [36, 'nudge_sent', { text: 'Continue, or say what you’re waiting for.' }],
      [22, 'rided_trip', { detector: 'STALLED', detail: 'busy for 20 min without a change' }],
    ],
  },
  {
    job_id: 'job-90d5-menu-prices',
    title: 'Raise the prices of the menu by three percent',
    state: 'waiting',
    checks: [createCheck('totals', 'not run', { how: 'node checks/totals.js' })],
    confidence: { measured: false, holding: ['It waits until the Mac has 6 GB free.'], raise: ['Run “totals”.'] },
    contract: createContract('Parallel', 'low'),
  },
  {
    job_id: 'job-e0b2-basket-totals',
    title: 'Round the basket totals to whole cents',
    state: 'done',
    checks: [
      provenCheck('unit-tests', 'node --test'),
      provenCheck('types', 'npx tsc --noEmit'),
      provenCheck('no-new-packages', 'git diff --exit-code package.json'),
    ],
    confidence: {
      ...{ measured: true, reached: 3, total: 3, claim_made: true, model_says: 3, proven: 3 },
      checks: ['unit-tests', 'types', 'no-new-packages'].map((id) => ({ id, reads: 'proven' })),
    },
    contract: createContract('Locking', 'normal'),
    timeline: [
      [205, 'wake_delivered', { state: 'claimed' }],
      [204, 'proof_recorded', { by: 'check', validator: 'unit-tests', verdict: 'pass' }],
      [203, 'proof_recorded', { by: 'verdict', validator: 'no-new-packages', verdict: 'pass' }],
      [203, 'wake_delivered', { state: 'done' }],
    ],
  },
  {
    job_id: 'job-14aa-order-mail',
    title: 'Word the mail that confirms an order',
    state: 'done',
    checks: [
      createCheck('reads-well', 'pass', { how: 'Somebody reads it' }),
      provenCheck('spelling', 'npx cspell mail'),
    ],
    confidence: {
      ...{ measured: true, reached: 2, total: 2, claim_made: true, model_says: 2, proven: 2 },
      checks: ['reads-well', 'spelling'].map((id) => ({ id, reads: 'proven' })),
      holding: ['“reads-well” passed without a proof row.'],
      raise: ['Give a verdict on “reads-well”.'],
    },
    contract: createContract('Parallel', 'low'),
  },
  {
    job_id: 'job-5d07-newsletter',
    title: 'A newsletter with the bread of the month',
    state: 'draft',
    confidence: { no_claim_open: 'the contract is not sealed yet' },
  },
]
