import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { isOvertaken } from '../../../shared/is-overtaken.ts'
import type { SavedRecipe } from '../../../shared/protocol/recipes.ts'
import { currentWorkingDir } from '../../engine/current-working-dir.ts'
import { trustedAsItIs } from '../../engine/recipes/recipe-trust.ts'
import { readSavedRecipe, scheduleRecipe, setRecipeSlashCommand } from '../../engine/recipes/recipes-client.ts'
import { savedToShow } from '../../engine/recipes/shown-recipe.ts'
import { scheduledFolderOf } from '../../engine/schedules/schedules-client.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { useEarlierDone } from '../../foundation/begun/use-earlier-done.ts'
import { settingMessages } from '../../foundation/kit/messages.ts'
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
  /** Null takes it away. */
  to: string | null
  /** The recipe can run afterwards with nobody being asked, so it has to be trusted now. */
  needsTrust?: boolean
  notice: [title: string, message: string]
  fallback: string
}

const KINDS = {
  schedule: { stored: ({ schedule_cron }: SavedRecipe) => schedule_cron, send: scheduleRecipe },
  command: { stored: ({ slash_command }: SavedRecipe) => slash_command, send: setRecipeSlashCommand },
}

/** What a dialog changes about a saved recipe. It stays open, with its values, unless the change is made. */
export function useRecipeChange(what: keyof typeof KINDS, { saved, list, onClose }: RecipeDialogProps) {
  const { formatMessage } = useIntl()
  const { stored, send } = KINDS[what]
  /** As the person knows it. */
  const [known, setKnown] = useState(stored(saved) ?? '')
  const subject = `${what} ${saved.id}`
  const { begin, isRunning: isBusy, error } = useBegun(changes, subject)
  useEarlierDone(changes, subject, (isDone) => isDone && onClose())
  const keepFocus = useKeptFocus(isBusy)

  async function isTrusted() {
    // A schedule keeps its folder, whichever window changes its times.
    const scheduled = what === 'schedule' ? await scheduledFolderOf(saved.file_path) : undefined
    return trustedAsItIs(() => savedToShow(saved.id, scheduled || currentWorkingDir()))
  }

  /** Fails once for each change that another window has made. The save after that replaces it. */
  async function tellOfOtherChange(to: string) {
    const now = stored(await readSavedRecipe(saved.id)) ?? ''
    if (!isOvertaken(now, known, to)) return
    setKnown(now)
    throw new Error(formatMessage(settingMessages.changedElsewhere))
  }

  async function change({ to, needsTrust, notice, fallback }: Change) {
    keepFocus()
    const work = async () => {
      await tellOfOtherChange(to ?? '')
      if (needsTrust && !(await isTrusted())) return false
      await send(saved.id, to)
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
