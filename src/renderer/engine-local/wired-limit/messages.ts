import { defineMessages } from 'react-intl'

export const wiredCommandMessages = defineMessages({
  notChanged: { id: 'mlxMemory.wiredNotChanged', defaultMessage: 'The wired limit was not changed' },
})
