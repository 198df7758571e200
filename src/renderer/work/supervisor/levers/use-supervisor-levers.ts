import { useCallback, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { isText, listOrEmpty, textOrAbsent } from '../../../../shared/checks.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { isRecord, membersOf } from '../../../../shared/is-record.ts'
import type { LeverValue } from '../../../../shared/supervisor/levers.ts'
import { createChangeOrder } from '../change-order.ts'
import { SupervisorClient } from '../supervisor-client.ts'
import { leverSettingsMessages as messages } from './messages.ts'

/** What the engine says of one lever. */
export interface LeverEntry {
  value: LeverValue
  source?: string
  /** The variable that holds it. */
  key?: string
  /** Why a value that was given for it is not in force. */
  rejected?: string
}

export interface SupervisorLeverState {
  levers: ReadonlyMap<string, LeverEntry>
  /** For the next launch. */
  saved: ReadonlyMap<string, LeverValue>
}

type LeversAnswer = Awaited<ReturnType<typeof SupervisorClient.levers>>

/** A write, as the handler of a click begins it. It answers whether the engine took it. */
export type Commit = (call: Promise<LeversAnswer>) => Promise<boolean>

const readState = ({ levers, saved }: LeversAnswer): SupervisorLeverState => ({
  levers: new Map(
    listOrEmpty(levers)
      .filter(isRecord)
      .filter(({ name }) => isText(name))
      .map(({ name, value, source, key, rejected }) => [
        name as string,
        {
          value: (value ?? null) as LeverValue,
          source: textOrAbsent(source),
          key: textOrAbsent(key),
          rejected: textOrAbsent(rejected),
        },
      ]),
  ),
  saved: new Map(Object.entries(membersOf(saved)) as [string, LeverValue][]),
})

export function useSupervisorLevers() {
  const { formatMessage, locale } = useIntl()
  const [state, setState] = useState<SupervisorLeverState>()
  const [error, setError] = useState<string>()
  const [order] = useState(createChangeOrder)

  const show = useCallback((answer: LeversAnswer) => {
    setState(readState(answer))
    setError(undefined)
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: in another language it is read anew
  useEffect(() => {
    const isNews = order.read()
    SupervisorClient.levers().then(
      (answer) => isNews() && show(answer),
      (failure) => isNews() && setError(formatMessage(messages.loadFailed, { error: errorText(failure) })),
    )
  }, [locale])

  const commit: Commit = useCallback(
    async (call) => {
      const isNews = order.change()
      try {
        const answer = await call
        if (isNews()) show(answer)
        return true
      } catch (failure) {
        setError(formatMessage(messages.refused, { error: errorText(failure) }))
        return false
      }
    },
    [order, show, formatMessage],
  )
  return { state, error, commit }
}
