import { defineMessages } from '../../../i18n/define-messages.ts'

export const wholeTextMessages = defineMessages({
  emptyLines: {
    id: 'wholeText.emptyLines',
    defaultMessage: '{count, plural, one {# empty line left out} other {# empty lines left out}}',
  },
  blanks: {
    id: 'wholeText.blanks',
    defaultMessage: '{count, plural, one {# blank left out} other {# blanks left out}}',
  },
  hidden: {
    id: 'wholeText.hidden',
    defaultMessage: '{count, plural, one {# hidden character left out} other {# hidden characters left out}}',
  },
})
