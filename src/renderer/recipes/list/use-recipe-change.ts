import { useState } from 'react'
import type { SavedRecipe } from '../../../shared/protocol/recipes.ts'
import { isTrustedAsItIs } from '../../engine/recipes/recipe-trust.ts'
import { readSavedRecipe } from '../../engine/recipes/recipes-client.ts'
import { useKeptFocus } from '../../foundation/kit/use-kept-focus.ts'
import { toastSuccess } from '../../foundation/toast/toast.ts'
import type { RecipeList } from './use-recipe-list.ts'

export interface RecipeDialogProps {
  saved: SavedRecipe
  list: RecipeList
  onClose: () => void
}

interface Change {
  /** The recipe can run afterwards with nobody being asked, so it has to be trusted now. */
  needsTrust?: boolean
  send: () => Promise<void>
  notice: [title: string, message: string]
  fallback: string
}

/** What a dialog changes about a saved recipe. It stays open, with its values, unless the change is made. */
export function useRecipeChange({ saved, list, onClose }: RecipeDialogProps) {
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  const keepFocus = useKeptFocus(isBusy)

  async function change({ needsTrust, send, notice, fallback }: Change) {
    if (isBusy) return
    keepFocus()
    setBusy(true)
    setError(undefined)
    try {
      if (needsTrust && !(await isTrustedAsItIs(() => readSavedRecipe(saved.id)))) return
      await send()
      toastSuccess(...notice)
      onClose()
      void list.load()
    } catch (failure) {
      setError(list.fail(failure, fallback))
    } finally {
      setBusy(false)
    }
  }

  return { isBusy, error, change }
}
