import type { PhaseTodoState } from '../phase-records.ts'

export const isBuiltState = (state: PhaseTodoState) => state === 'done' || state === 'unverified'
