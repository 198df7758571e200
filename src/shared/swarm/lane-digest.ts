/*
 * What the engine leaves of a lane while it works, in the `activity` folder of a run and of a desk. Every field may be
 * missing, and may be of another type than here: the file comes from another program.
 */

export interface LaneCall {
  id?: string
  name?: string
  /** The arguments in short; the command of a shell call. */
  summary?: string
  result?: string
  /** Missing or null while the call runs. */
  ok?: boolean | null
}

export interface InflightCall {
  id?: string
  tool?: string
  args?: string
  /** ISO time */
  since?: string
}

/** A call that the model is still writing. */
export interface FormingCall {
  id?: string
  name?: string
  args_bytes?: number
  args_preview?: string
  /** Epoch time in ms */
  since_ms?: number
}

export interface EarlierAttempt {
  attempt?: number
  last_text?: string
  said_kind?: string
}

export interface LaneDigest {
  model?: string
  phase?: string
  attempt?: number
  /** ISO time */
  dispatched_at?: string
  last_text?: string
  said_at?: string
  said_kind?: string
  recent?: string[]
  reasoning?: string
  answer_window?: string
  full_reasoning?: string
  last_thinking?: string
  thinking_chars?: number
  tool_calls?: number
  calls?: LaneCall[]
  inflight?: InflightCall[]
  errors?: number
  malformed?: number
  judging?: boolean
  supervision?: boolean
  superseded?: EarlierAttempt[]

  // What the reader adds from the files beside it.
  forming?: FormingCall[]
  /** The newest part of all that the lane thought. */
  full_thinking?: string
  thinking_bytes?: number
  /** The newest part of all that the lane said, with a banner before each attempt. */
  full_transcript?: string
  transcript_bytes?: number
  transcript_clipped?: boolean
}
