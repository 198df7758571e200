import { createStore } from '../../stores/create-store.ts'

/** Whether the question about usage data is out of the way in this window: answered before, or now. */
export const isTelemetrySettled = createStore(false)
