import { defineMessages } from '../../../i18n/define-messages.ts'

export const foreignSplitMessages = defineMessages({
  answering: { id: 'mlxMount.otherMarloAnswering', defaultMessage: 'Ready · started by another Vesk' },
  notAnswering: { id: 'mlxMount.otherMarloNotAnswering', defaultMessage: 'Not answering · started by another Vesk' },
})
