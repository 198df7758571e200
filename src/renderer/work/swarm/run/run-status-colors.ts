import type { Tone } from '../../../foundation/look/class-maps.ts'

export const RUN_STATUS_COLORS = {
  running: 'warn',
  done: 'ok',
  error: 'err',
  stopped: 'stopped',
} as const satisfies Record<string, Tone>
