import { defineMessages } from '../../../i18n/define-messages.ts'

export const recipeWarningModalMessages = defineMessages({
  securityWarningTitle: { id: 'recipeWarningModal.securityWarningTitle', defaultMessage: 'Security Warning' },
  newRecipeWarningTitle: { id: 'recipeWarningModal.newRecipeWarningTitle', defaultMessage: 'New Recipe Warning' },
  firstTimeDescription: {
    id: 'recipeWarningModal.firstTimeDescription',
    defaultMessage: "You are about to execute a recipe that you haven't run before. ",
  },
  firstTimeInFolder: {
    id: 'recipeWarningModal.firstTimeInFolder',
    defaultMessage: "You are about to execute a recipe that you haven't run in this folder before. ",
  },
  trustSource: {
    id: 'recipeWarningModal.trustSource',
    defaultMessage: 'Only proceed if you trust the source of this recipe.',
  },
  hiddenCharsWarning: {
    id: 'recipeWarningModal.hiddenCharsWarning',
    defaultMessage:
      'This recipe contains hidden characters that will be ignored for your safety, as they could be used for malicious purposes.',
  },
  recipePreview: { id: 'recipeWarningModal.recipePreview', defaultMessage: 'Recipe Preview:' },
  titleLabel: { id: 'recipeWarningModal.titleLabel', defaultMessage: 'Title:' },
  descriptionLabel: { id: 'recipeWarningModal.descriptionLabel', defaultMessage: 'Description:' },
  instructionsLabel: { id: 'recipeWarningModal.instructionsLabel', defaultMessage: 'Instructions:' },
  cancel: { id: 'recipeWarningModal.cancel', defaultMessage: 'Cancel' },
  trustAndExecute: { id: 'recipeWarningModal.trustAndExecute', defaultMessage: 'Trust and Execute' },
  notChecked: {
    id: 'recipeWarningModal.notChecked',
    defaultMessage: 'This recipe couldn’t be checked for hidden characters, which can be used for malicious purposes.',
  },
  commandsLabel: { id: 'recipeWarningModal.commandsLabel', defaultMessage: 'It can run these commands:' },
  addressesLabel: { id: 'recipeWarningModal.addressesLabel', defaultMessage: 'It connects to these addresses:' },
  secretsLabel: {
    id: 'recipeWarningModal.secretsLabel',
    defaultMessage: 'Its extensions can use these saved secrets:',
  },
  filesLabel: { id: 'recipeWarningModal.filesLabel', defaultMessage: 'It can run these recipe files:' },
  folderLabel: { id: 'recipeWarningModal.folderLabel', defaultMessage: 'It works in this folder:' },
  subRecipeLabel: { id: 'recipeWarningModal.subRecipeLabel', defaultMessage: 'It includes this subrecipe:' },
  valuesLabel: { id: 'recipeWarningModal.valuesLabel', defaultMessage: 'It includes these values:' },
  extensionsLabel: { id: 'recipeWarningModal.extensionsLabel', defaultMessage: 'It turns on these extensions:' },
  modelLabel: { id: 'recipeWarningModal.modelLabel', defaultMessage: 'It uses this model:' },
  textsLabel: { id: 'recipeWarningModal.textsLabel', defaultMessage: 'It also includes these texts:' },
  promptLabel: { id: 'recipeWarningModal.promptLabel', defaultMessage: 'Prompt:' },
})
