import { createStore, type Store } from '../../../stores/create-store.ts'
import {
  EMPTY_QUEUE,
  type MessageQueue,
  nextEntry,
  type QueuedMessage,
  resumedBySending,
  withAdded,
  withHeldBack,
  withMoved,
  withNextGone,
  without,
  withPicked,
  withText,
} from './message-queue.ts'

/** What the queue needs to know of its chat. */
export interface QueuedChat {
  /** A turn runs, here or elsewhere. */
  isBusy: boolean
  /** A turn was stopped and has not returned yet. */
  isStopping: boolean
  /** Answers to the agent's questions go first. */
  isHeld: boolean
  /** The last prompt did not get through, as it is known at this very moment. */
  hasFailed: () => boolean
}

interface Outlets {
  chat: () => QueuedChat
  /** False when the chat could not take it; the entry then keeps its place. */
  send: (entry: QueuedMessage) => boolean
  /** Puts it into the running turn; false when it did not get there. */
  steer: (entry: QueuedMessage) => Promise<boolean>
  /** Ends the running turn. */
  stop: () => void
}

export interface QueueRunner extends Pick<Store<MessageQueue>, 'get' | 'subscribe'> {
  readonly add: (entry: Omit<QueuedMessage, 'id' | 'timestamp'>, interruption?: string) => void
  /** To be called whenever the chat may have become free. One entry goes for each turn that has ended. */
  readonly follow: () => void
  /** The person sent something past the queue. */
  readonly hasSent: (isInterruption: boolean) => void
  readonly sendNow: (id: string) => Promise<void>
  readonly remove: (id: string) => void
  readonly clear: () => void
  readonly move: (id: string, placeId: string) => void
  readonly edit: (id: string, content: string) => void
  /** The person is rewriting an entry, which does not go before that is done. Answers the function that ends it. */
  readonly holdForEdit: (id: string) => () => void
  readonly resume: () => void
}

export function createQueueRunner({ chat, send, steer, stop }: Outlets): QueueRunner {
  const store = createStore(EMPTY_QUEUE)
  const change = (edit: (queue: MessageQueue) => MessageQueue) => store.set(edit(store.get()))
  const find = (id: string) => store.get().entries.find((entry) => entry.id === id)
  const isSteering = (id: string) => store.get().steering.includes(id)
  const isFree = () => {
    const { isBusy, isStopping, isHeld } = chat()
    return !isBusy && !isStopping && !isHeld
  }
  /** What the last look at the chat saw. */
  let wasFree = true
  let editedId: string | undefined
  /** The person has written on since the last prompt failed, while a turn ran that is not of this window. */
  let isFailurePast = false

  /** A turn has begun, or could. It can be over before anybody has seen it. */
  const turnBegan = () => {
    wasFree = false
    isFailurePast = false
  }

  function drain() {
    const next = nextEntry(store.get())
    if (!next) return
    turnBegan()
    if (next.id !== editedId && send(next)) change((queue) => withNextGone(queue, next.id))
  }

  function sendPast(entry: QueuedMessage) {
    if (!send(entry)) return
    turnBegan()
    change((queue) => without(queue, entry.id))
  }

  function follow() {
    const isFreeNow = isFree()
    const becameFree = isFreeNow && !wasFree
    wasFree = isFreeNow
    if (!becameFree || store.get().steering.length > 0) return
    // The next one would fare no better, nor any other after it.
    if (chat().hasFailed() && !isFailurePast) change(withHeldBack)
    else drain()
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    follow,

    add(entry, interruption) {
      const added = { ...entry, id: `${Date.now()}${Math.random().toString(36).slice(2, 11)}`, timestamp: Date.now() }
      change((queue) => withAdded(queue, added, interruption))
      isFailurePast = chat().hasFailed()
      if (interruption !== undefined) stop()
    },

    hasSent(isInterruption) {
      turnBegan()
      if (!isInterruption) change(resumedBySending)
    },

    async sendNow(id) {
      const entry = find(id)
      if (!entry || chat().isStopping || isSteering(id)) return
      if (isFree()) return sendPast(entry)
      if (!chat().isBusy) return

      const { isPaused } = store.get()
      change((queue) => ({ ...queue, isPaused: true, steering: [...queue.steering, id] }))
      const isSteered = await steer(entry)
      change((queue) => ({ ...queue, steering: queue.steering.filter((other) => other !== id) }))
      if (isSteered) return change((queue) => without(queue, id))
      if (isFree()) {
        change((queue) => ({ ...queue, isPaused }))
        return sendPast(entry)
      }
      change((queue) => withPicked(queue, id))
      stop()
    },

    remove: (id) => {
      if (!isSteering(id)) change((queue) => without(queue, id))
    },
    clear: () => {
      if (store.get().steering.length === 0) store.set(EMPTY_QUEUE)
    },
    move: (id, placeId) => change((queue) => withMoved(queue, id, placeId)),
    edit: (id, content) => {
      if (!isSteering(id)) change((queue) => withText(queue, id, content))
    },
    holdForEdit(id) {
      editedId = id
      return () => {
        editedId = undefined
        follow()
      }
    },
    resume() {
      change((queue) => ({ ...queue, isPaused: false, interruption: undefined }))
      if (isFree()) drain()
    },
  }
}
