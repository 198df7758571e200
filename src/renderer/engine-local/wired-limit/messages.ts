import { defineMessages } from '../../../i18n/define-messages.ts'

export const wiredCommandMessages = defineMessages({
  notChanged: { id: 'mlxMemory.wiredNotChanged', defaultMessage: 'The wired limit wasn’t changed' },
})
