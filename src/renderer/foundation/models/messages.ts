import { defineMessages } from '../../../i18n/define-messages.ts'

export const modelAndProviderContextMessages = defineMessages({
  modelChangedTitle: { id: 'modelAndProviderContext.modelChangedTitle', defaultMessage: 'Model changed' },
  newDefault: { id: 'modelAndProviderContext.newDefault', defaultMessage: 'New chats now use {model}.' },
  switchModelSuccess: {
    id: 'modelAndProviderContext.switchModelSuccess',
    defaultMessage: 'Successfully switched models -- using {model} from {provider}',
  },
  modelChangeFailed: { id: 'modelAndProviderContext.modelChangeFailed', defaultMessage: '{provider}/{model} failed' },
  selectModel: { id: 'modelAndProviderContext.selectModel', defaultMessage: 'Select Model' },
})
