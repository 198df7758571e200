import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import { errorText } from '../../../shared/error-text.ts'
import { createStore } from '../../stores/create-store.ts'
import { toastError } from '../toast/toast.ts'

/*
 * What a person has begun belongs to the window, not to the screen on which they pressed: they go on elsewhere while it
 * runs, and come back. Each kind of action is one `createBegun`, and `useBegun` shows it.
 */

export type End<Answer> =
  { readonly ok: true; readonly answer: Answer } | { readonly ok: false; readonly error: unknown }

/** One action, as it stands. */
export interface Begun<Answer, About> {
  /** What a screen has to know of it: which of several things is being done, or how far it is. */
  readonly about: About
  /** Milliseconds */
  readonly since: number
  /** While there is none, it runs. */
  readonly end?: End<Answer>
  /** Of several, the one that ended last has the highest. */
  readonly endedAs?: number
}

export type Beginning<Answer, About> = {
  /** It may say anew what it is about, as it goes on. */
  work: (show: (about: About) => void) => Promise<Answer>
  /** The title of the notice when it fails and no screen shows that. */
  failed: string
  /** The reason in that notice, where it isn't the error's own. */
  reason?: (error: unknown) => string
  /** What was typed as a key. Whoever refuses one may repeat it, and no screen or notice does. */
  secrets?: readonly string[]
} & (undefined extends About ? { about?: About } : { about: About })

export interface BegunKind<Answer, About> {
  readonly get: (subject: string) => Begun<Answer, About> | undefined
  readonly isRunning: (subject: string) => boolean
  /** Resolves when it has ended. Nothing happens, and there is no end, while the same action runs already. */
  readonly begin: (subject: string, beginning: Beginning<Answer, About>) => Promise<End<Answer> | undefined>
  /** How it ended, as soon as it does not run; nothing where it was not begun. */
  readonly ended: (subject: string) => Promise<End<Answer> | undefined>
  /** The person has seen how it ended. */
  readonly forget: (subject: string) => void
  /** Hears of the changes of every subject, and shows none of them. */
  readonly subscribe: (listener: () => void) => () => void
  /** Hears of them as a screen that shows this subject. */
  readonly watch: (subject: string, listener: () => void) => () => void
}

const SHORTEST_SECRET = 4

function withoutSecrets(error: unknown, secrets: readonly string[]): unknown {
  const text = errorText(error)
  const told = secrets
    .map((secret) => secret.trim())
    .filter((secret) => secret.length >= SHORTEST_SECRET)
    .reduce((rest, secret) => rest.replaceAll(secret, '•••'), text)
  return told === text ? error : new Error(told)
}

/**
 * One kind of action that a person begins, by its subject: the Mac, the job or the setting that it concerns. How it ended
 * is kept until a screen that showed it is left, or until it is begun again.
 *
 * `isRepeatable` is for what may be asked for again while it runs, such as the next value of a setting: the newest counts.
 */
export function createBegun<Answer = void, About = undefined>({ isRepeatable = false } = {}): BegunKind<Answer, About> {
  const all = createStore<ReadonlyMap<string, Begun<Answer, About>>>(new Map())
  const screens = new Map<string, number>()
  let ends = 0
  const get = (subject: string) => all.get().get(subject)
  const isRunning = (subject: string) => get(subject) !== undefined && get(subject)!.end === undefined

  function put(subject: string, begun: Begun<Answer, About> | undefined) {
    const next = new Map(all.get())
    if (begun) next.set(subject, begun)
    else next.delete(subject)
    all.set(next)
  }
  const forget = (subject: string) => {
    if (get(subject)?.end) put(subject, undefined)
  }

  async function begin(subject: string, beginning: Beginning<Answer, About>) {
    const { work, about, failed, reason = errorText, secrets = [] } = beginning
    if (!isRepeatable && isRunning(subject)) return
    let mine: Begun<Answer, About> = { about: about as About, since: Date.now() }
    const show = (news: Partial<Begun<Answer, About>>) => {
      if (get(subject) !== mine) return
      mine = { ...mine, ...news }
      put(subject, mine)
    }
    put(subject, mine)
    // One that throws at once has failed like any other.
    const end = await (async () => work((about) => show({ about })))().then(
      (answer): End<Answer> => ({ ok: true, answer }),
      (error): End<Answer> => ({ ok: false, error: withoutSecrets(error, secrets) }),
    )
    const isNewest = get(subject) === mine
    show({ end, endedAs: ++ends })
    if (!end.ok && isNewest && !screens.has(subject)) toastError(failed, redactRelayTokens(reason(end.error)))
    return end
  }

  const ended = (subject: string) =>
    new Promise<End<Answer> | undefined>((resolve) => {
      const look = () => {
        if (isRunning(subject)) return
        leave()
        resolve(get(subject)?.end)
      }
      const leave = all.subscribe(look)
      look()
    })

  function watch(subject: string, listener: () => void) {
    screens.set(subject, (screens.get(subject) ?? 0) + 1)
    const leave = all.subscribe(listener)
    return () => {
      leave()
      // Whoever comes in the same moment, such as the same card on another tab, finds how it ended.
      queueMicrotask(() => {
        const others = screens.get(subject)! - 1
        if (others > 0) return void screens.set(subject, others)
        screens.delete(subject)
        forget(subject)
      })
    }
  }

  return { get, isRunning, begin, ended, forget, subscribe: all.subscribe, watch }
}
