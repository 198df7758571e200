// Whether swarm builds can use a strategy. It is asked by a key of plain text, so that a poll asks for nothing.
import { useEffect, useState } from 'react'
import { freeStrategies } from '../../../shared/nodes/strategies.ts'
import type { BuildEligibility, NodesConfig, Strategy } from '../../../shared/protocol/nodes.ts'
import { READING, type Reading } from '../../serving/nodes/card/node-card-facts.ts'
import { readingOf } from '../../serving/nodes/card/use-node-reads.ts'
import { checkBuildEligibility } from '../../serving/nodes/nodes-client.ts'

export type Eligibility = Reading<BuildEligibility>

/** By strategy id. */
export type EligibilityMap = ReadonlyMap<string, Eligibility>

export const isEligible = (state: Eligibility | null | undefined) => state?.kind === 'read' && state.value.eligible

export function useStrategiesEligibility(config: NodesConfig | null | undefined): EligibilityMap {
  const [states, setStates] = useState<EligibilityMap>(new Map())
  const question = JSON.stringify({ strategies: freeStrategies(config), defs: config?.defs })
  useEffect(() => {
    const { strategies } = JSON.parse(question) as { strategies: Strategy[] }
    let isCurrent = true
    setStates(new Map(strategies.map(({ id }) => [id, READING])))
    for (const { id } of strategies)
      void readingOf(checkBuildEligibility(id)).then((state) => {
        if (isCurrent) setStates((known) => new Map(known).set(id, state))
      })
    return () => {
      isCurrent = false
    }
  }, [question])
  return states
}

/** None while the draft is what is stored. */
export function useDraftEligibility(draft: Strategy, isDirty: boolean): Eligibility | null {
  const [answer, setAnswer] = useState<{ question: string; state: Eligibility }>()
  const question = isDirty ? JSON.stringify(draft) : null
  useEffect(() => {
    if (!question) return
    const asked = JSON.parse(question) as Strategy
    let isCurrent = true
    void readingOf(checkBuildEligibility(asked.id, asked)).then((state) => isCurrent && setAnswer({ question, state }))
    return () => {
      isCurrent = false
    }
  }, [question])
  if (!question) return null
  return answer?.question === question ? answer.state : READING
}
