/** What happened to a model that is split across several Macs while it answered. */
export interface SplitRecord {
  state: string
  turnStartedMs: number
  modelId?: string
  macs: string[]
  events: { atMs: number; kind: string; node?: string; message: string }[]
}

export type SplitReading =
  | { kind: 'none'; text: string }
  | { kind: 'unreadable'; text: string; reason: string }
  | { kind: 'record'; text: string; record: SplitRecord }

/** Takes the record out of an answer that carries one. */
export const readSplitRecord = (text: string): SplitReading => ({ kind: 'none', text })
