import { useCallback, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { isText, listOrEmpty, textOrAbsent } from '../../../../shared/checks.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { isRecord, membersOf } from '../../../../shared/is-record.ts'
import type { LeverValue } from '../../../../shared/supervisor/levers.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
import { createLatest } from '../../../stores/latest.ts'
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
  // In another language it is read anew.
  const { data, error, take } = useRead(['supervisor', 'levers', locale], () => SupervisorClient.levers(), {
    keepsEarlier: true,
  })
  const state = useMemo(() => data && readState(data), [data])
  const [refusal, setRefusal] = useState<string>()
  const changes = useMemo(
    () =>
      createLatest<LeversAnswer>((answer) => {
        take(() => answer)
        setRefusal(undefined)
      }),
    [take],
  )

  const commit: Commit = useCallback(
    async (call) => {
      try {
        await changes.ask(() => call)
        return true
      } catch (failure) {
        setRefusal(formatMessage(messages.refused, { error: errorText(failure) }))
        return false
      }
    },
    [changes, formatMessage],
  )
  const unread = error === undefined ? undefined : formatMessage(messages.loadFailed, { error: errorText(error) })
  return { state, error: refusal ?? unread, commit }
}
