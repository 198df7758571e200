import { defineMessages } from 'react-intl'

export const recipeHeaderMessages = defineMessages({
  recipeLabel: { id: 'recipeHeader.recipeLabel', defaultMessage: 'Recipe' },
})
