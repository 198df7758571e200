import { type ChangeEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { createStore, type Store } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'
import { useUnsavedWork } from './unsaved-work.ts'

/** Text that was typed into a field and isn't stored yet. */
export interface FieldDraft {
  readonly text?: string
  /** The text that couldn't be saved. Kept until a later text has been saved. */
  readonly rejected?: string
  /** The text that is being saved. */
  readonly sent?: { readonly text: string; readonly isStored: Promise<boolean> }
}

/**
 * Returns a text field that is saved when the user leaves it: when it loses focus, on Enter, and before its page or the
 * window closes. The text stays in the field until it is stored, and is sent only once, after any earlier text.
 * `stored` has to be the value that is really stored, which the field shows while nothing is typed. `save` resolves to
 * false if the text wasn't stored, and the caller then shows the reason. Pass `givenDraft` for a field that may be
 * unmounted before its text is saved.
 */
export function useAutoSavedField(stored: string, save: (text: string) => unknown, givenDraft?: Store<FieldDraft>) {
  const [ownDraft] = useState(() => createStore<FieldDraft>({}))
  const draft = givenDraft ?? ownDraft
  const { text, rejected, sent } = useStore(draft)
  const newestSave = useRef(save)
  newestSave.current = save

  // If the user restores the stored text, it no longer counts as typed. Otherwise it would hide, and later undo, what
  // another window stores.
  useEffect(() => {
    if (text === stored && !sent) draft.set({})
  }, [text, stored, sent, draft])

  /** Resolves to whether everything is stored. */
  async function saveNow(): Promise<boolean> {
    const { text, sent } = draft.get()
    if (text === undefined || (text === stored && !sent)) return true
    if (sent?.text === text) return sent.isStored
    const send = async (): Promise<boolean> => {
      if (sent) {
        // Wait for the earlier text, which could otherwise arrive last and win. If several are waiting, only the newest
        // is sent.
        await sent.isStored
        if (draft.get().sent !== mine) return false
      }
      return (await newestSave.current(text)) !== false
    }
    const mine = { text, isStored: send() }
    draft.set({ ...draft.get(), sent: mine })
    const isDone = await mine.isStored
    const { sent: newest, ...now } = draft.get()
    // Keep what was typed in the meantime.
    if (newest === mine) draft.set(now.text !== text ? now : isDone ? {} : { text, rejected: text })
    return isDone
  }
  useUnsavedWork(() => text !== undefined && (text !== stored || sent !== undefined), { save: saveNow })

  const type = (next: string) => draft.set({ ...draft.get(), text: next })
  return {
    text: text ?? stored,
    refused: rejected,
    type,
    leave: saveNow,
    /** Props for an `Input`. */
    input: {
      ...(rejected !== undefined && { 'aria-invalid': true }),
      value: text ?? stored,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => type(target.value),
      onBlur: saveNow,
      onKeyDown: ({ key, nativeEvent }: KeyboardEvent) => {
        if (key === 'Enter' && !nativeEvent.isComposing) void saveNow()
      },
    },
  }
}
