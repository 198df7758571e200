import { errorText } from '../../../shared/error-text.ts'
import type { SavedRecipe } from '../../../shared/protocol/recipes.ts'
import { currentWorkingDir } from '../../engine/current-working-dir.ts'
import { trustedAsItIs } from '../../engine/recipes/recipe-trust.ts'
import { savedToShow } from '../../engine/recipes/shown-recipe.ts'
import { scheduledFolderOf } from '../../engine/schedules/schedules-client.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { useEarlierDone } from '../../foundation/begun/use-earlier-done.ts'
import { useKeptFocus } from '../../foundation/kit/use-kept-focus.ts'
import { toastSuccess } from '../../foundation/toast/toast.ts'
import { logged } from '../../stores/logged.ts'
import type { RecipeList } from './use-recipe-list.ts'

export interface RecipeDialogProps {
  saved: SavedRecipe
  list: RecipeList
  onClose: () => void
}

/** By what is changed of which recipe. Each answers whether it was done. */
const changes = createBegun<boolean>()

interface Change {
  /** The recipe can run afterwards with nobody being asked, so it has to be trusted now. */
  needsTrust?: boolean
  send: () => Promise<void>
  notice: [title: string, message: string]
  fallback: string
}

/** What a dialog changes about a saved recipe. It stays open, with its values, unless the change is made. */
export function useRecipeChange(what: 'schedule' | 'command', { saved, list, onClose }: RecipeDialogProps) {
  const subject = `${what} ${saved.id}`
  const { begin, isRunning: isBusy, error } = useBegun(changes, subject)
  useEarlierDone(changes, subject, (isDone) => isDone && onClose())
  const keepFocus = useKeptFocus(isBusy)

  async function isTrusted() {
    // A schedule keeps its folder, whichever window changes its times.
    const scheduled = what === 'schedule' ? await scheduledFolderOf(saved.file_path) : undefined
    return trustedAsItIs(() => savedToShow(saved.id, scheduled || currentWorkingDir()))
  }

  async function change({ needsTrust, send, notice, fallback }: Change) {
    keepFocus()
    const work = async () => {
      if (needsTrust && !(await isTrusted())) return false
      await send()
      toastSuccess(...notice)
      return true
    }
    const end = await begin({
      work: () => logged(work(), `${fallback}:`),
      failed: `${fallback}: ${saved.recipe.title}`,
    })
    if (!end?.ok || !end.answer) return
    onClose()
    void list.load()
  }

  return { isBusy, error: error === undefined ? undefined : errorText(error), change }
}
