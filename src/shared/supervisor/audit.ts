import { isText, numberOrNull, numberOrZero, textOrEmpty, textOrNull } from '../checks.ts'
import { membersOf } from '../is-record.ts'

export const AUDIT_CLASSES = ['denial', 'override', 'guard', 'steer', 'takeover', 'person'] as const
export type AuditClass = (typeof AUDIT_CLASSES)[number]

const AUDIT_ACTORS = ['engine', 'person', 'overseer', 'cli', 'takeover', 'model'] as const
type AuditActorKind = (typeof AUDIT_ACTORS)[number] | 'unknown'

/** Who did something. On the wire it is a name, or a record with the name as its only member. */
interface AuditActor {
  raw: string
  kind: AuditActorKind
  /** Such as the client's name. */
  detail: string | null
}

/** An entry of the supervisor's chain. What `data` holds depends on the kind. */
export interface SupervisorAuditEvent {
  seq: number
  at: string
  kind: string
  actor: unknown
  jobId: string | null
  /** It woke the overseer. */
  wake: boolean
  data: Record<string, unknown>
}

/** Whether the chain is whole. */
export interface AuditChainCheck {
  ok: boolean
  events: number
  brokenAtSeq: number | null
  problem: string | null
}

const CLASS_OF_KIND = new Map<string, AuditClass>(
  Object.entries({
    denial: [
      'policy_denied',
      'start_refused',
      'job_refused',
      'extension_refused',
      'rule_refused',
      'rided_stop_refused',
    ],
    override: ['override_used'],
    guard: ['guard_error', 'barrier_failed', 'tamper_detected', 'compaction_stalled'],
    steer: ['steer_sent', 'nudge_sent', 'stop_sent', 'prompt_sent'],
    takeover: ['takeover_requested', 'takeover_granted', 'takeover_refused', 'takeover_ended'],
  }).flatMap(([name, kinds]) => kinds.map((kind) => [kind, name as AuditClass])),
)

export function parseAuditActor(actor: unknown): AuditActor {
  const [name, details] = isText(actor) ? [actor, null] : (Object.entries(membersOf(actor))[0] ?? ['unknown', null])
  const kind = AUDIT_ACTORS.find((known) => known === name.toLowerCase()) ?? 'unknown'
  const detail = Object.values(membersOf(details)).find((value) => textOrNull(value) !== null)
  return { raw: name, kind, detail: textOrNull(detail) }
}

/** Under what a person looks for it. Most of what the engine does by itself belongs nowhere. */
export function auditEventClass({ kind, actor }: Pick<SupervisorAuditEvent, 'kind' | 'actor'>): AuditClass | null {
  const own = CLASS_OF_KIND.get(kind) ?? null
  if (own === 'denial' || own === 'guard' || own === 'steer') return own
  return parseAuditActor(actor).kind === 'person' ? 'person' : own
}

export function parseAuditEvent(event: unknown): SupervisorAuditEvent {
  const { seq, at, kind, actor, jobId, wake, data } = membersOf(event)
  return {
    seq: numberOrZero(seq),
    at: textOrEmpty(at),
    kind: textOrEmpty(kind),
    actor: actor ?? null,
    jobId: textOrNull(jobId),
    wake: wake === true,
    data: membersOf(data),
  }
}

export function parseChainCheck(check: unknown): AuditChainCheck {
  const { ok, events, brokenAtSeq, problem } = membersOf(check)
  return {
    ok: ok === true,
    events: numberOrZero(events),
    brokenAtSeq: numberOrNull(brokenAtSeq),
    problem: textOrNull(problem),
  }
}
