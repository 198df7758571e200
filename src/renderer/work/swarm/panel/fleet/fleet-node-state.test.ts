import { expect, it } from 'vitest'
import type { SwarmLane } from '../../lane-records.ts'
import { fleetNodeState } from './fleet-node-state.ts'

const lane: SwarmLane = { taskId: 'tides', description: '', device: 'qwen3', status: 'running', seq: 0 }
const note = (kind: string) => ({ kind, text: '', seq: 0 })
const idle = { lane: undefined, live: true, status: undefined, lastNote: undefined, isBusyUnknown: false }

it.each([
  [
    'supervising',
    'while the node supervises a task',
    'accent',
    true,
    { lane: { ...lane, supervision: true, phase: 'processing' } },
  ],
  [
    'processing prompt',
    'while the node reads the prompt of a task',
    'warn',
    true,
    { lane: { ...lane, phase: 'processing' } },
  ],
  [
    'working',
    'while the node works on a task, despite an older note',
    'warn',
    true,
    { lane, lastNote: note('excluded') },
  ],
  ['stopped', 'if the run ended during a task', 'stopped', false, { lane, live: false }],
  [
    'generating',
    'if the node generates text without a known task',
    'ok',
    true,
    { status: 'processingPrompt', lastNote: note('excluded') },
  ],
  [
    'idle',
    'after the end of the run, even if the node generates text',
    'stopped',
    false,
    { status: 'generating', live: false },
  ],
  [
    'wrong alias',
    'if the node serves its model under another name',
    'err',
    false,
    { lastNote: note('other-alias'), isBusyUnknown: true },
  ],
  ['load failed', 'if the model could not be loaded', 'err', false, { lastNote: note('load-failed'), live: false }],
  [
    'in flight unknown',
    'if the node does not report its requests',
    'warn',
    false,
    { isBusyUnknown: true, lastNote: note('admission-cap') },
  ],
  [
    'idle',
    'after the end of the run, even if the node does not report its requests',
    'stopped',
    false,
    { isBusyUnknown: true, live: false },
  ],
  ['idle', 'if the node reports no work', 'stopped', false, { status: 'idle' }],
])('shows "%s" %s', (label, _, tone, live, node) => {
  expect(fleetNodeState({ ...idle, ...node })).toEqual({ label, tone, live })
})
