import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const modelAndProviderContextMessages = defineMessages<{
  modelChangedTitle: NoValues
  switchModelSuccess: { model: string; provider: string }
  modelChangeFailed: { provider: string; model: string }
  selectModel: NoValues
}>({
  modelChangedTitle: { id: 'modelAndProviderContext.modelChangedTitle', defaultMessage: 'Model changed' },
  switchModelSuccess: {
    id: 'modelAndProviderContext.switchModelSuccess',
    defaultMessage: 'Successfully switched models -- using {model} from {provider}',
  },
  modelChangeFailed: { id: 'modelAndProviderContext.modelChangeFailed', defaultMessage: '{provider}/{model} failed' },
  selectModel: { id: 'modelAndProviderContext.selectModel', defaultMessage: 'Select Model' },
})
