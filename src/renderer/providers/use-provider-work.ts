import { useRef } from 'react'
import { errorText } from '../../shared/error-text.ts'
import { type Begun, type BegunKind, createBegun } from '../foundation/begun/begun.ts'
import { useBegun } from '../foundation/begun/use-begun.ts'
import { useEarlierDone } from '../foundation/begun/use-earlier-done.ts'
import { answerInTime } from '../stores/answer-in-time.ts'

type Task = 'connect' | 'test' | 'sign-in' | 'save' | 'remove'

/** What was begun with a provider, and with what was typed for it. That never holds a key. */
interface About<Typed> {
  what: Task
  name: string
  typed?: Typed
}

/** The engine gives a model two minutes to answer, and the provider cannot be set up meanwhile. */
const LONGEST_MS = 5 * 60_000

/** By provider, wherever it is set up. */
const works = createBegun<'done', About<unknown>>({ isRepeatable: true })

/** A sign-in waits for the browser, perhaps for good. Whoever comes back may begin it anew. */
const isOver = (begun: Begun<unknown, About<unknown>> | undefined) =>
  !begun || begun.end !== undefined || begun.about.what === 'sign-in'

interface Attempt<Typed> {
  what: Task
  /** Of a provider that has just been named. */
  name?: string
  typed?: Typed
  work: () => Promise<unknown>
  /** The button that was pressed, for a failure that comes after the person has left. */
  label: string
  secrets?: readonly string[]
  /** The reason in that notice, where it isn't the error's own. */
  reason?: (error: unknown) => string
}

export type ProviderWork<Typed = undefined> = ReturnType<typeof useProviderWork<Typed>>

/**
 * What a person has begun with one provider, one thing at a time. `onDone` hears of what went well and was begun by an
 * earlier opening of the form, which had its own ways to go on.
 */
export function useProviderWork<Typed = undefined>(id: string, name: string, onDone?: () => void) {
  const kind = works as BegunKind<'done', About<Typed>>
  const { begin, about, isRunning, answer, error, forget } = useBegun(kind, id)
  const isOwn = useRef(false)
  const isBusy = isRunning && (isOwn.current || !isOver(kind.get(id)))
  useEarlierDone(kind, id, () => isOwn.current || onDone?.())

  return {
    isBusy,
    /** What it is called, or was when it was begun. */
    name: isBusy ? about!.name : name,
    doing: isBusy ? about!.what : undefined,
    /** What was begun and has not gone well yet. */
    unfinished: isBusy || error !== undefined ? about!.what : undefined,
    failure: error === undefined ? undefined : { what: about!.what, error, text: errorText(error) },
    /** As long as it has not gone well. */
    typed: answer ? undefined : about?.typed,
    forget,
    /** True when it was done. */
    attempt: async ({ what, name: named = name, typed, work, label, ...told }: Attempt<Typed>): Promise<boolean> => {
      if (!isOver(kind.get(id))) return false
      isOwn.current = true
      const end = await begin({
        about: { what, name: named, typed },
        work: async () => {
          await (what === 'sign-in' ? work() : answerInTime(work(), LONGEST_MS))
          return 'done' as const
        },
        failed: `${label}: ${named}`,
        ...told,
      })
      return end?.ok === true
    },
  }
}
