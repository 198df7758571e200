import { defineMessages } from '../../../i18n/define-messages.ts'

export const recipeHeaderMessages = defineMessages({
  recipeLabel: { id: 'recipeHeader.recipeLabel', defaultMessage: 'Recipe' },
})
