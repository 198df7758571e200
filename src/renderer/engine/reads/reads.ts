import {
  createPolledStore,
  type PolledSnapshot,
  type PolledSnapshotStore,
  type ShowPart,
  unread,
} from '../../stores/polled-store.ts'

import { fireAppEvent } from '../app-event.ts'
import { failureText, onConnectionClosed, onConnectionOpened } from '../connection/engine-connection.ts'
import { ConnectionClosedError } from '../connection/json-rpc-connection.ts'
import type { ReadKey, ReadKeyStart, Subject } from './subjects.ts'

export interface ReadNeed {
  /** Reads again at this pace while the window can be seen. */
  every?: number
  /** Names what is polled in the sentence of one that took too long, such as "the job". */
  what?: string
  /** For what is not polled and takes longer than half a minute by its nature. */
  patienceMs?: number
  /** Reads again when the window gets the focus: only for what this computer answers by itself. */
  onFocus?: boolean
}

/** One thing that is looked at, by however many. */
interface Read {
  read: (show: ShowPart<unknown>) => Promise<unknown>
  store: PolledSnapshotStore<unknown>
  watchers: Set<ReadNeed>
  /** The read that was asked for last. Whoever asks in the same turn shares it. */
  newest?: Promise<void>
  isQueued?: boolean
}

/** By their keys, as text. */
const reads = new Map<string, Read>()

export const textOfKey = (key: ReadKey) => JSON.stringify(key)

const readsOf = (start: ReadKeyStart) => {
  const beginning = JSON.stringify(start).slice(0, -1)
  return [...reads].flatMap(([text, read]) =>
    text.startsWith(beginning) && ',]'.includes(text[beginning.length]!) ? [read] : [],
  )
}

function again(read: Read): Promise<void> {
  if (read.isQueued) return read.newest!
  read.isQueued = true
  read.newest = Promise.resolve().then(() => {
    read.isQueued = false
    return read.store.refresh()
  })
  return read.newest
}

/**
 * Reads again what begins with this key, wherever it is shown: for whoever has changed it, or heard of a change.
 * Resolves when the answers, or their failures, are there.
 */
export async function readAgain(...key: ReadKeyStart): Promise<void> {
  await Promise.all(readsOf(key).map(again))
}

/** Resolves when what was asked for of it, by whomever, is shown: for whoever goes on with what a change has led to. */
export async function readsEnd(...key: ReadKeyStart): Promise<void> {
  await Promise.all(readsOf(key).map((read) => read.newest))
}

/** For whoever has changed something and shows that already: the other windows read it again. */
export const tellOthers = (...key: ReadKeyStart) => fireAppEvent('subject-changed', { key })

/** For whoever has changed something: it is read again wherever it is shown, in the other windows too. */
export function tellChange(...key: ReadKeyStart): void {
  void readAgain(...key)
  tellOthers(...key)
}

/** The answer to an action. All that it has changed is then read again, wherever that is shown. */
export async function changing<T>(subject: Subject, action: Promise<T>): Promise<T> {
  const answer = await action
  tellChange(subject)
  return answer
}

/** Shows what an action has answered wherever this very thing is shown. A read that began before is older. */
export function takeRead<T>(key: ReadKey, news: (known: T | undefined) => T): void {
  const store = reads.get(textOfKey(key))?.store as PolledSnapshotStore<T> | undefined
  store?.take(news(store.snapshot().last))
}

/**
 * The new answer itself, for whoever goes on with it. It rejects as the read does. Where nobody looks yet, `read` is
 * all that happens.
 */
export async function readNow<T>(key: ReadKey, read: () => Promise<T>): Promise<T> {
  const known = reads.get(textOfKey(key))
  if (!known) return read()
  await again(known)
  const snapshot = known.store.snapshot()
  // Whoever looked may have gone meanwhile, and then nothing was read.
  if (snapshot.reads === 0) return read()
  if (snapshot.failed) throw snapshot.error
  return snapshot.last as T
}

/** What is shown of it already, or else the answer. It rejects as the read does. */
export async function readOnce<T>(key: ReadKey, read: () => Promise<T>): Promise<T> {
  const { last } = readSnapshot<T>(textOfKey(key))
  return last === undefined ? readNow(key, read) : last
}

export const readSnapshot = <T>(keyText: string | null) =>
  (reads.get(keyText ?? '')?.store.snapshot() ?? unread) as PolledSnapshot<T>

/** “The connection closed” helps nobody; the shell knows why, and what the person can do. */
export async function explainLoss(error: unknown): Promise<never> {
  throw error instanceof ConnectionClosedError ? new Error(await failureText(error), { cause: error }) : error
}

/** Answers what ends it. Whoever comes later sees at once what is known, and has it read again. */
export function watchRead(keyText: string, read: Read['read'], need: ReadNeed, listener: () => void) {
  listen()
  const known = reads.get(keyText)
  const mine: Read = known ?? {
    read,
    store: createPolledStore((_, show) => mine.read(show).catch(explainLoss), need),
    watchers: new Set(),
  }
  mine.read = read
  mine.watchers.add(need)
  reads.set(keyText, mine)
  const isPolled = need.every !== undefined
  const leave = mine.store.subscribe(listener, { intervalMs: need.every, whileHidden: !isPolled })
  if (!isPolled && mine.store.snapshot().reads > 0) void again(mine)
  const end = () => {
    leave()
    mine.watchers.delete(need)
    if (mine.watchers.size === 0) reads.delete(keyText)
  }
  // Whoever comes in the same moment, such as the same screen at another pace, finds what was known.
  return () => queueMicrotask(end)
}

let isListening = false

function listen() {
  if (isListening) return
  isListening = true
  window.addEventListener('focus', () => {
    // A first answer that is still on its way is new enough. So a window that comes up asks nothing twice.
    for (const read of reads.values())
      if (read.store.snapshot().reads > 0 && [...read.watchers].some(({ onFocus }) => onFocus)) void again(read)
  })
  /** What was read over a connection that is gone may have changed since. */
  let old = new Set<Read>()
  onConnectionClosed(() => {
    old = new Set(reads.values())
  })
  onConnectionOpened(() => {
    // What has no answer yet is still on its way, and may be what has reached the engine.
    for (const read of reads.values()) if (old.has(read) || read.store.snapshot().failed) void again(read)
    old.clear()
  })
}
