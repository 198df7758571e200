import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { useDiscardQuestion } from '../../foundation/kit/use-discard-question.ts'
import { useLateFailure } from './use-late-failure.ts'

/** The chosen item; the first one when nothing is chosen, or the chosen one is not among them. */
const pickSelected = <Item>(items: readonly Item[], key: string | undefined, keyOf: (item: Item) => string) =>
  items.find((item) => keyOf(item) === key) ?? items[0]

interface Doing<Item> {
  /** Of which item all this is true. */
  identity?: string
  isEditing?: boolean
  /** What was typed, and the item as it was when the typing began. */
  draft?: { text: string; opened: Item; isUnsaved: boolean }
  isDeletePromptOpen?: boolean
  error?: string
}

/** What the person is doing with the item that is shown. It all ends when another one comes to be shown. */
export interface DetailPane {
  isEditing: boolean
  setEditing: (isEditing: boolean) => void
  /** Ends the editing, once the person lets go of what is unsaved. */
  finish: () => void
  /** Nothing until something is typed. */
  draft?: string
  /** While there are unsaved changes, no search and no reload of the list takes the item away or changes it. */
  type: (text: string, isUnsaved: boolean) => void
  dropDraft: () => void
  isDeletePromptOpen: boolean
  setDeletePromptOpen: (isOpen: boolean) => void
  error?: string
  /** Does the work, and keeps its failure as the error. */
  attempt: (work: () => Promise<unknown>, failure: string) => Promise<void>
}

interface Items<Item> {
  /** As the list shows them, from top to bottom. */
  items: readonly Item[]
  keyOf: (item: Item) => string
  /** Where a key can pass on to another item: what tells the two apart. */
  identityOf?: (item: Item) => string
}

/** Which item the detail pane shows, and what is being done there. Rows and pane both act on it. */
export function useLibrarySelection<Item>({ items, keyOf, identityOf = keyOf }: Items<Item>) {
  const [chosenKey, setChosenKey] = useState<string>()
  const [doing, setDoing] = useState<Doing<Item>>({})

  const { draft } = doing
  const shown = draft?.isUnsaved ? draft.opened : pickSelected(items, chosenKey, keyOf)
  const identity = shown && identityOf(shown)
  if (identity !== doing.identity) setDoing({ identity })
  else if (draft && !draft.isUnsaved && draft.opened !== shown) setDoing({ ...doing, draft: undefined })

  const tellLate = useLateFailure(identity)

  // Not by key: while one item is kept for its unsaved text, its key can pass on to another.
  const isSelected = (item: Item) => identityOf(item) === identity
  const { unlessTyped, dialog } = useDiscardQuestion()
  const choose = (item: Item, begun: Doing<Item> = {}) => {
    const show = (doing: Doing<Item>) => {
      setChosenKey(keyOf(item))
      setDoing({ ...doing, ...begun })
    }
    if (isSelected(item)) show(doing)
    else void unlessTyped(() => show({ identity: identityOf(item) }))
  }
  /** What comes late, such as a failure, is not laid on another item. */
  const change = (changed: Doing<Item>) => setDoing((now) => (now.identity === identity ? { ...now, ...changed } : now))

  const setEditing = (isEditing: boolean) => {
    // The first item is shown unchosen, and a reload may put another one first.
    if (shown && isEditing) choose(shown, { isEditing })
    else change({ isEditing, draft: undefined, error: undefined })
  }

  const pane: DetailPane = {
    isEditing: doing.isEditing ?? false,
    setEditing,
    finish: () => void unlessTyped(() => setEditing(false)),
    draft: draft?.text,
    type: (text, isUnsaved) => change({ draft: shown && { text, opened: shown, isUnsaved } }),
    dropDraft: () => change({ draft: undefined }),
    isDeletePromptOpen: doing.isDeletePromptOpen ?? false,
    setDeletePromptOpen: (isDeletePromptOpen) => change({ isDeletePromptOpen }),
    error: doing.error,
    attempt: async (work, failure) => {
      change({ error: undefined })
      try {
        await work()
      } catch (reason) {
        const error = errorText(reason, failure)
        change({ error })
        tellLate(failure, error)
      }
    },
  }

  return {
    shown,
    pane,
    /** The question before it ends. */
    dialog,
    rowOf: (item: Item) => ({
      selected: isSelected(item),
      onSelect: () => choose(item),
      onEdit: () => choose(item, { isEditing: true }),
      onDelete: () => choose(item, { isDeletePromptOpen: true }),
    }),
    /** The item that was shown is gone. */
    clear: () => {
      setChosenKey((key) => (shown && key === keyOf(shown) ? undefined : key))
      setDoing((now) => (now.identity === identity ? {} : now))
    },
  }
}
