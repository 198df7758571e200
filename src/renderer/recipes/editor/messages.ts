import { defineMessages } from '../../../i18n/define-messages.ts'

export const createEditRecipeMessages = defineMessages({
  createRecipeTitle: { id: 'createEditRecipe.createRecipeTitle', defaultMessage: 'Create recipe' },
  viewEditRecipeTitle: { id: 'createEditRecipe.viewEditRecipeTitle', defaultMessage: 'View/edit recipe' },
  createSubtitle: {
    id: 'createEditRecipe.createSubtitle',
    defaultMessage: 'Create a new recipe to define agent behavior and capabilities for reusable chat sessions.',
  },
  editSubtitle: {
    id: 'createEditRecipe.editSubtitle',
    defaultMessage: "You can edit the recipe below to change the agent's behavior in a new session.",
  },
  learnMore: { id: 'createEditRecipe.learnMore', defaultMessage: 'Learn more' },
  copyLinkDescription: {
    id: 'createEditRecipe.copyLinkDescription',
    defaultMessage: 'Copy this link to share with friends or paste directly in Chrome to open',
  },
  copied: { id: 'createEditRecipe.copied', defaultMessage: 'Copied!' },
  copy: { id: 'createEditRecipe.copy', defaultMessage: 'Copy' },
  generatingDeeplink: { id: 'createEditRecipe.generatingDeeplink', defaultMessage: 'Generating deeplink…' },
  clickToGenerateDeeplink: {
    id: 'createEditRecipe.clickToGenerateDeeplink',
    defaultMessage: 'Click to generate deeplink',
  },
  close: { id: 'createEditRecipe.close', defaultMessage: 'Close' },
  cancel: { id: 'createEditRecipe.cancel', defaultMessage: 'Cancel' },
  saving: { id: 'createEditRecipe.saving', defaultMessage: 'Saving…' },
  saveRecipe: { id: 'createEditRecipe.saveRecipe', defaultMessage: 'Save recipe' },
  saveAndRunRecipe: { id: 'createEditRecipe.saveAndRunRecipe', defaultMessage: 'Save and run' },
  validationFailed: { id: 'createEditRecipe.validationFailed', defaultMessage: 'Validation failed' },
  validationMsg: {
    id: 'createEditRecipe.validationMsg',
    defaultMessage: 'Please fill in all required fields and ensure JSON schema is valid.',
  },
  recipeSavedMsg: { id: 'createEditRecipe.recipeSavedMsg', defaultMessage: 'Recipe saved successfully' },
  saveFailed: { id: 'createEditRecipe.saveFailed', defaultMessage: 'Save failed' },
  saveFailedMsg: { id: 'createEditRecipe.saveFailedMsg', defaultMessage: 'Failed to save recipe: {error}' },
  recipeSavedAndLaunchedMsg: {
    id: 'createEditRecipe.recipeSavedAndLaunchedMsg',
    defaultMessage: 'Recipe saved and launched successfully',
  },
  saveAndRunFailed: { id: 'createEditRecipe.saveAndRunFailed', defaultMessage: 'Save and run failed' },
  saveAndRunFailedMsg: {
    id: 'createEditRecipe.saveAndRunFailedMsg',
    defaultMessage: 'Failed to save and run recipe: {error}',
  },
})
