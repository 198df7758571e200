import type { EventFields } from '../event-fields.ts'
import { joined } from '../texts/joined.ts'
import { judgeVerdictTone } from '../texts/judge-verdict-tone.ts'
import { grouped, plural } from '../texts/plural.ts'
import type { EventHandlers, FoldingRun } from './folding-run.ts'

const call = ({ text }: EventFields) => text('task_id') || 'a call'
const worker = ({ text }: EventFields) => text('task_id') || 'a worker'

const seenBy = ({ text }: EventFields) =>
  joined('\n', text('established') && `established: ${text('established')}`, text('next') && `next: ${text('next')}`)

/** Handles what the judge sees in a running call, and what it does about it. The short list leaves this out. */
export const judgeEvents = ({ tell, verboseLines }: FoldingRun): EventHandlers => ({
  judge_verdict({ text, number }) {
    const verdict = text('verdict')
    const confidence = number('confidence')
    if ((verdict === '' || verdict === 'ok') && !text('hint')) return
    tell.verbose(
      `judge/${judgeVerdictTone(verdict)}`,
      `Judge: ${text('task_id')} → ${verdict || 'ok'}${confidence === null ? '' : ` (${Math.round(confidence * 100)}%)`}`,
      text('hint'),
    )
  },

  judge_look(event) {
    const seen = seenBy(event)
    const verdict = event.text('verdict')
    if (seen) tell.verbose('judge/info', joined(' → ', `Judge looked at ${worker(event)}`, verdict), seen)
  },

  judge_nudge(event) {
    const seen = seenBy(event)
    if (!seen) return
    const delivery = event.text('delivery')
    const steered = `Judge steered ${worker(event)}${delivery && ` (${delivery})`}`
    const last = verboseLines.last()
    const isSameLook =
      last?.sub === seen && (last.kind === 'judge' || last.kind === 'judge-act') && last.text.includes(worker(event))
    if (isSameLook) verboseLines.rewrite(last.seq, 'judge-act/warn', steered, seen)
    else tell.verbose('judge-act/warn', steered, seen)
  },

  judge_call_ended_unproductive(event) {
    const { text, number } = event
    tell.verbose(
      'judge-act/bad',
      `Ended ${call(event)} — it owed a structured reply and stopped acting`,
      joined(
        '\n',
        `${number('nudges') ?? '?'} nudges, ${grouped(number('thinking_chars'))} reasoning chars, ${number('calls_since_last_nudge') ?? '?'} tool calls since the last nudge`,
        text('reason'),
      ),
    )
  },

  judge_call_end_declined: (event) =>
    tell.verbose('judge/warn', `${call(event)} is out of moves — left running`, event.text('reason')),

  judge_out_of_moves: (event) =>
    tell.verbose(
      'judge/warn',
      `Judge out of moves on ${call(event)}`,
      `same direction repeated after ${event.number('nudges') ?? '?'} nudges: ${event.text('repeated_direction')}`,
    ),

  judge_notes_superseded(event) {
    const dropped = event.count('dropped')
    if (dropped <= 0) return
    tell.verbose(
      'judge/info',
      `Replaced ${plural(dropped, 'undelivered note')} to ${call(event)}`,
      "the newest direction supersedes the judge's own stale ones, so only it lands",
    )
  },

  judge_restream(event) {
    const { text, number } = event
    const tail = number('carried_tail_chars')
    tell.verbose(
      'judge-act/warn',
      `Judge wiped and re-streamed ${call(event)} — its live reasoning starts over`,
      joined(
        '\n',
        text('reason'),
        `${grouped(number('abandoned_thinking_chars'))} reasoning chars and ${plural(number('abandoned_tool_calls'), 'tool call')} abandoned · carried across the cut: ${grouped(number('established_chars'))} established chars${tail === null ? '' : ` + ${grouped(tail)} chars of the formed tail`}`,
      ),
    )
  },

  judge_drift_held: (event) =>
    tell.verbose(
      'judge/info',
      `Held a drift nudge on ${call(event)} — it is producing`,
      `${event.number('produced_since_last_look') ?? '?'} chars since the last look`,
    ),

  delivery_defect_steer(event) {
    const look = event.value('look')
    tell.verbose(
      'judge-act/warn',
      `Delivery-defect steer to ${worker(event)}${look && ` (look ${look})`}`,
      event.texts('defects').join('\n'),
    )
  },

  tree_defect: ({ text }) =>
    tell.verbose(
      'fail/warn',
      `${text('dependency') || 'a dependency'} reported done but left a defect on disk${text('task_id') && ` — found while ${text('task_id')} builds on it`}`,
      text('detail'),
    ),

  delivery_defects({ text, texts }) {
    const defects = texts('defects').filter(Boolean)
    if (defects.length === 0) return
    tell.verbose(
      'fail/bad',
      `${text('task_id') || 'a task'} finished with ${plural(defects.length, 'broken deliverable')}`,
      defects.join('\n'),
    )
  },
})
