import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { ReadKey } from '../../engine/reads/subjects.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { settingMessages } from '../../foundation/kit/messages.ts'
import type { SettingFailure } from '../../foundation/kit/setting-alert.tsx'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { logged } from '../../stores/logged.ts'

export interface SettingSource<T> {
  /**
   * What all who show the setting read it by. Its reads and writes pass in the order in which they were asked for, also
   * across visits.
   */
  key: Extract<ReadKey, readonly ['setting' | 'config-key', ...unknown[]]>
  /** What shows until it has been read. */
  initial: T
  /** As it is stored, null when it is not: others share the answer. Reads and writes reject when they fail. */
  read: () => Promise<unknown>
  /** What a stored value means. */
  from: (stored: unknown) => T
  /** Tells all who show the setting. */
  write: (value: T) => Promise<unknown>
  /** It is never read back: what was typed goes on showing. */
  isSecret?: boolean
  /** What a failure is logged with. */
  log?: { read?: string; save?: string }
}

export interface Setting<T> {
  value: T
  /** The stored value has come. Where it cannot be read, `failure` says why. */
  isRead: boolean
  failure: SettingFailure | undefined
  /** Answers whether it was stored. */
  change: (value: T) => Promise<boolean>
  readAgain: () => Promise<void>
}

/** A newer value of the same setting waits for the one before. */
const writes = createBegun({ isRepeatable: true })

/**
 * For a write whose control shows what is stored by other means, such as the configuration's record.
 * `title` is what its row is called, for a failure that comes after the person has left the tab.
 */
export function useSettingWrite(name: string, title: string, logPrefix = `Error updating ${name}:`) {
  const { formatMessage } = useIntl()
  // Two rows may change parts of one setting, and each tells of its own.
  const { begin, error } = useBegun(writes, `${name} ${title}`)

  async function save(write: () => Promise<unknown>): Promise<boolean> {
    const end = await begin({
      work: async () => {
        await logged(
          inTurn(`setting ${name}`, () => answerInTime(write())),
          logPrefix,
        )
      },
      failed: title,
      reason: (error) => formatMessage(settingMessages.saveFailed, { reason: errorText(error) }),
    })
    return end?.ok === true
  }
  const failure: SettingFailure | undefined = error === undefined ? undefined : { of: 'save', reason: errorText(error) }
  return { failure, save }
}

function useSetting<T>(source: SettingSource<T>, title: string): Setting<T> & { wished: { value: T } | undefined } {
  const { key, initial, read, from, write, isSecret, log } = source
  const [, name] = key
  const [wished, setWished] = useState<{ value: T }>()
  const { failure, save } = useSettingWrite(name, title, log?.save)
  const readStored = () => inTurn(`setting ${name}`, () => answerInTime(read()))
  const {
    data: stored,
    error,
    again,
    take,
  } = useRead(
    key,
    () => logged(readStored(), log?.read ?? `Error reading ${name}:`),
    // The person's own editor may have changed it.
    { onFocus: true },
  )
  const readFailure = error === undefined ? undefined : { of: 'read' as const, reason: errorText(error) }

  async function change(value: T) {
    const wish = { value }
    setWished(wish)
    const isSaved = await save(() => write(value))
    if (isSaved && !isSecret) take(() => value)
    if (!isSaved || !isSecret) setWished((last) => (last === wish ? undefined : last))
    return isSaved
  }

  const value = stored === undefined ? initial : from(stored)
  return { value, wished, isRead: stored !== undefined, failure: failure ?? readFailure, change, readAgain: again }
}

/** A setting that shows a new value once it is stored. */
export const useWriteThenShow = <T>(source: SettingSource<T>, title: string): Setting<T> => useSetting(source, title)

/** A setting that shows a new value at once, and the stored one again when the write fails. */
export function useShowThenPutBack<T>(source: SettingSource<T>, title: string): Setting<T> {
  const { wished, ...setting } = useSetting(source, title)
  return wished ? { ...setting, value: wished.value } : setting
}
