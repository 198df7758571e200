import { useIntl } from 'react-intl'
import { assert } from '../../../shared/assert.ts'
import type { Recipe, SavedRecipe } from '../../../shared/protocol/recipes.ts'
import { copyText } from '../../foundation/clipboard/copy-text.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { saveTextFile } from '../../foundation/window/save-text-file.ts'
import { buildSharedRecipeLink, buildSharedRecipeYaml } from '../sharing/shared-recipe.ts'
import { recipesViewMessages as messages } from './messages.ts'
import { suggestRecipeFileName } from './suggest-recipe-file-name.ts'

async function recipeToYaml(recipe: Recipe): Promise<string> {
  const yaml = await buildSharedRecipeYaml(recipe)
  assert(yaml, 'No YAML data returned from API')
  return yaml
}

/** The three ways to share a recipe. Each removes the secrets that `recipeWithoutSecrets` finds. */
export function useRecipeSharing() {
  const { formatMessage } = useIntl()

  async function onCopyDeeplink({ recipe }: SavedRecipe) {
    try {
      await copyText(await buildSharedRecipeLink(recipe))
      toastSuccess(formatMessage(messages.deeplinkCopiedTitle), formatMessage(messages.deeplinkCopiedMsg))
    } catch (failure) {
      console.error('Failed to copy deeplink:', failure)
      toastError(formatMessage(messages.copyFailedTitle), formatMessage(messages.copyDeeplinkFailedMsg))
    }
  }

  async function onCopyYaml({ recipe }: SavedRecipe) {
    try {
      await copyText(await recipeToYaml(recipe))
      toastSuccess(formatMessage(messages.yamlCopiedTitle), formatMessage(messages.yamlCopiedMsg))
    } catch (failure) {
      console.error('Failed to copy YAML:', failure)
      toastError(formatMessage(messages.copyFailedTitle), formatMessage(messages.copyYamlFailedMsg))
    }
  }

  async function onExport({ recipe }: SavedRecipe) {
    try {
      const filePath = await saveTextFile(await recipeToYaml(recipe), {
        title: formatMessage(messages.exportRecipeDialogTitle),
        defaultPath: suggestRecipeFileName(recipe.title),
        filters: [
          { name: formatMessage(messages.yamlFiles), extensions: ['yaml', 'yml'] },
          { name: formatMessage(messages.allFiles), extensions: ['*'] },
        ],
      })
      if (!filePath) return
      toastSuccess(formatMessage(messages.recipeExportedTitle), formatMessage(messages.recipeExportedMsg, { filePath }))
    } catch (failure) {
      console.error('Failed to export recipe:', failure)
      toastError(formatMessage(messages.exportFailedTitle), formatMessage(messages.exportFailedMsg))
    }
  }

  return { onCopyDeeplink, onCopyYaml, onExport }
}
