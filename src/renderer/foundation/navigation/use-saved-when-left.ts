import { type ChangeEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { createStore, type Store } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'
import { useUnsavedWork } from './unsaved-work.ts'

/** What was typed in a field and is not stored yet. */
export interface Typed {
  readonly text?: string
  /** What could not be stored, until the field is left with something better. */
  readonly refused?: string
  /** What is on its way. */
  readonly sent?: { readonly text: string; readonly isStored: Promise<boolean> }
}

/**
 * A field that is saved when it is left: by the person, with Enter, by whatever takes its page away, and on every way out
 * of the window. What was typed stays in it until it is stored, and is sent once, after what was sent before it. It
 * follows `stored`, which is what is really stored, while nothing is typed.
 *
 * `save` answers false for what was not stored, and its reason is shown by whoever knows it. `held` is for a field that
 * goes before what was typed in it may.
 */
export function useSavedWhenLeft(stored: string, save: (text: string) => unknown, held?: Store<Typed>) {
  const [own] = useState(() => createStore<Typed>({}))
  const typed = held ?? own
  const { text, refused, sent } = useStore(typed)
  const newestSave = useRef(save)
  newestSave.current = save

  // What was put back counts as typed no longer, or it would hide, and later undo, what another window stores.
  useEffect(() => {
    if (text === stored && !sent) typed.set({})
  }, [text, stored, sent, typed])

  /** Answers whether nothing is left to store. */
  async function leave(): Promise<boolean> {
    const { text, sent } = typed.get()
    if (text === undefined || (text === stored && !sent)) return true
    if (sent?.text === text) return sent.isStored
    const send = async (): Promise<boolean> => {
      if (sent) {
        // Or the slower one would have the last word. Of those that wait, only the newest is sent.
        await sent.isStored
        if (typed.get().sent !== mine) return false
      }
      return (await newestSave.current(text)) !== false
    }
    const mine = { text, isStored: send() }
    typed.set({ ...typed.get(), sent: mine })
    const isDone = await mine.isStored
    const { sent: newest, ...now } = typed.get()
    // What was typed meanwhile stays.
    if (newest === mine) typed.set(now.text !== text ? now : isDone ? {} : { text, refused: text })
    return isDone
  }
  useUnsavedWork(() => text !== undefined && (text !== stored || sent !== undefined), { save: leave })

  const type = (next: string) => typed.set({ ...typed.get(), text: next })
  return {
    text: text ?? stored,
    refused,
    type,
    leave,
    /** For an `Input`. */
    input: {
      ...(refused !== undefined && { 'aria-invalid': true }),
      value: text ?? stored,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => type(target.value),
      onBlur: leave,
      onKeyDown: ({ key, nativeEvent }: KeyboardEvent) => {
        if (key === 'Enter' && !nativeEvent.isComposing) void leave()
      },
    },
  }
}
