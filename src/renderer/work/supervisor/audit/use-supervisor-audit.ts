import { useCallback, useEffect, useState } from 'react'
import { listOrEmpty } from '../../../../shared/checks.ts'
import { errorText } from '../../../../shared/error-text.ts'
import {
  type AuditChainCheck,
  type AuditClass,
  auditEventClass,
  parseAuditEvent,
  parseChainCheck,
  type SupervisorAuditEvent,
} from '../../../../shared/supervisor/audit.ts'
import { useIsShown } from '../../../foundation/kit/use-is-shown.ts'
import { createAnswerOrder } from '../../../stores/answer-order.ts'
import { SupervisorClient } from '../supervisor-client.ts'

const AUDIT_PAGE_SIZE = 500

export interface ClassedEvent extends SupervisorAuditEvent {
  class: AuditClass
}

interface Audit {
  /** Those that concern the person, the newest first. Absent until the first load. */
  events?: ClassedEvent[]
  chain?: AuditChainCheck
  error?: string
  /** How often events were read. */
  reads: number
}

/** The place in the chain that the events reach to. One of them may not say where it stands. */
const lastSeq = (events: readonly SupervisorAuditEvent[]) => events.findLast(({ seq }) => seq > 0)?.seq ?? 0

/** Reads on behind the events that are there. An engine may give less than was asked for. */
async function readOn(events: SupervisorAuditEvent[], isLast: (page: number) => boolean) {
  for (;;) {
    const sinceSeq = lastSeq(events)
    const answer = await SupervisorClient.events(sinceSeq, AUDIT_PAGE_SIZE)
    const page = listOrEmpty(answer.events).map(parseAuditEvent)
    if (events.length > 0 && page.length > 0 && lastSeq(page) <= sinceSeq)
      throw new Error(`after entry ${sinceSeq} it sent older ones again.`)
    for (const event of page) events.push(event)
    if (isLast(page.length)) return
  }
}

function classed(events: readonly SupervisorAuditEvent[]): ClassedEvent[] {
  const kept: ClassedEvent[] = []
  for (const event of events) {
    const own = auditEventClass(event)
    if (own) kept.push({ ...event, class: own })
  }
  return kept.reverse()
}

export function useSupervisorAudit(): Audit & { refresh: () => Promise<void> } {
  const [audit, setAudit] = useState<Audit>({ reads: 0 })
  const [order] = useState(createAnswerOrder)
  const isShown = useIsShown()

  const refresh = useCallback(async () => {
    const isNews = order.ask()
    const change = (next: (known: Audit) => Partial<Audit>) => {
      if (isNews()) setAudit((known) => ({ ...known, ...next(known) }))
    }
    const events: SupervisorAuditEvent[] = []
    const isLeft = () => !isShown.current
    const show = () => change(({ reads }) => ({ events: classed(events), reads: reads + 1 }))
    try {
      await readOn(events, (length) => length < AUDIT_PAGE_SIZE || isLeft())
      show()
      if (isLeft()) return
      const chain = parseChainCheck(await SupervisorClient.verify())
      if (chain.events > events.length) {
        await readOn(events, (length) => length === 0 || isLeft())
        show()
      }
      change(() => ({ chain, error: undefined }))
    } catch (failure) {
      change(() => ({ error: errorText(failure) }))
    }
  }, [order, isShown])
  useEffect(() => void refresh(), [refresh])
  return { ...audit, refresh }
}
