import { defineMessages } from '../../../i18n/define-messages.ts'

export const importRecipeFormMessages = defineMessages({
  importRecipeTitle: { id: 'importRecipeForm.importRecipeTitle', defaultMessage: 'Import recipe' },
  recipeDeeplinkLabel: { id: 'importRecipeForm.recipeDeeplinkLabel', defaultMessage: 'Recipe deep link' },
  deeplinkPlaceholder: {
    id: 'importRecipeForm.deeplinkPlaceholder',
    defaultMessage: 'Paste your quorvane-agent://recipe?config=... deep link here',
  },
  deeplinkHint: {
    id: 'importRecipeForm.deeplinkHint',
    defaultMessage: 'Paste a recipe deep link starting with "quorvane-agent://recipe?config="',
  },
  or: { id: 'importRecipeForm.or', defaultMessage: 'or' },
  recipeFileLabel: { id: 'importRecipeForm.recipeFileLabel', defaultMessage: 'Recipe file' },
  recipeFileHint: {
    id: 'importRecipeForm.recipeFileHint',
    defaultMessage: 'Upload a YAML or JSON file containing the recipe structure',
  },
  example: { id: 'importRecipeForm.example', defaultMessage: 'See an example' },
  chooseFile: { id: 'importRecipeForm.chooseFile', defaultMessage: 'Choose file' },
  noFile: { id: 'importRecipeForm.noFile', defaultMessage: 'No file chosen' },
  clearFile: { id: 'importRecipeForm.clearFile', defaultMessage: 'Remove file' },
  reviewWarning: {
    id: 'importRecipeForm.reviewWarning',
    defaultMessage: 'A recipe tells me what to do, so read it before you use it.',
  },
  cancel: { id: 'importRecipeForm.cancel', defaultMessage: 'Cancel' },
  importing: { id: 'importRecipeForm.importing', defaultMessage: 'Importing...' },
  importRecipeButton: { id: 'importRecipeForm.importRecipeButton', defaultMessage: 'Import recipe' },
  expectedRecipeStructure: {
    id: 'importRecipeForm.expectedRecipeStructure',
    defaultMessage: 'Expected recipe structure',
  },
  schemaDescription: {
    id: 'importRecipeForm.schemaDescription',
    defaultMessage:
      'Your YAML or JSON file should follow this structure. Required fields are: title, description, and either instructions or prompt.',
  },
})
