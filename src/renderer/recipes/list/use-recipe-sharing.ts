import { useIntl } from 'react-intl'
import { demand } from '../../../shared/demand.ts'
import type { Recipe, SavedRecipe } from '../../../shared/protocol/recipes.ts'
import { copyText } from '../../foundation/clipboard/copy-text.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { saveTextFile } from '../../foundation/window/save-text-file.ts'
import { sharedRecipeLink, sharedRecipeYaml } from '../sharing/shared-recipe.ts'
import { recipesViewMessages as messages } from './messages.ts'
import { recipeFileName } from './recipe-file-name.ts'

async function yamlOf(recipe: Recipe): Promise<string> {
  const yaml = await sharedRecipeYaml(recipe)
  demand(yaml, 'No YAML data returned from API')
  return yaml
}

/** The three ways to share a recipe. Each removes the secrets that `recipeWithoutSecrets` finds. */
export function useRecipeSharing() {
  const { formatMessage } = useIntl()

  async function onCopyDeeplink({ recipe }: SavedRecipe) {
    try {
      await copyText(await sharedRecipeLink(recipe))
      toastSuccess(formatMessage(messages.deeplinkCopiedTitle), formatMessage(messages.deeplinkCopiedMsg))
    } catch (failure) {
      console.error('Failed to copy deeplink:', failure)
      toastError(formatMessage(messages.copyFailedTitle), formatMessage(messages.copyDeeplinkFailedMsg))
    }
  }

  async function onCopyYaml({ recipe }: SavedRecipe) {
    try {
      await copyText(await yamlOf(recipe))
      toastSuccess(formatMessage(messages.yamlCopiedTitle), formatMessage(messages.yamlCopiedMsg))
    } catch (failure) {
      console.error('Failed to copy YAML:', failure)
      toastError(formatMessage(messages.copyFailedTitle), formatMessage(messages.copyYamlFailedMsg))
    }
  }

  async function onExport({ recipe }: SavedRecipe) {
    try {
      const filePath = await saveTextFile(await yamlOf(recipe), {
        title: formatMessage(messages.exportRecipeDialogTitle),
        defaultPath: recipeFileName(recipe.title),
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
