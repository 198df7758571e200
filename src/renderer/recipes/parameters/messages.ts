import { defineMessages } from '../../../i18n/define-messages.ts'

export const parameterInputModalMessages = defineMessages({
  cancelRecipeSetup: { id: 'parameterInputModal.cancelRecipeSetup', defaultMessage: 'Cancel Recipe Setup' },
  whatToDo: { id: 'parameterInputModal.whatToDo', defaultMessage: 'What would you like to do?' },
  backToForm: { id: 'parameterInputModal.backToForm', defaultMessage: 'Back to Parameter Form' },
  startNewChat: { id: 'parameterInputModal.startNewChat', defaultMessage: 'Exit Recipe Setup' },
  recipeParameters: { id: 'parameterInputModal.recipeParameters', defaultMessage: 'Recipe Parameters' },
  selectOption: { id: 'parameterInputModal.selectOption', defaultMessage: 'Select an option...' },
  select: { id: 'parameterInputModal.select', defaultMessage: 'Select...' },
  true: { id: 'parameterInputModal.true', defaultMessage: 'True' },
  false: { id: 'parameterInputModal.false', defaultMessage: 'False' },
  enterValue: { id: 'parameterInputModal.enterValue', defaultMessage: 'Enter value for {key}...' },
  cancel: { id: 'parameterInputModal.cancel', defaultMessage: 'Cancel' },
  startRecipe: { id: 'parameterInputModal.startRecipe', defaultMessage: 'Start Recipe' },
})
