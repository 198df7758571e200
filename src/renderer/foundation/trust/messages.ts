import { defineMessages } from '../../../i18n/define-messages.ts'

export const wholeTextMessages = defineMessages({
  emptyLines: {
    id: 'wholeText.emptyLines',
    defaultMessage: '{count, plural, one {# empty line left out} other {# empty lines left out}}',
  },
  blanks: {
    id: 'wholeText.blanks',
    defaultMessage: '{count, plural, one {# space left out} other {# spaces left out}}',
  },
  hidden: {
    id: 'wholeText.hidden',
    defaultMessage: '{count, plural, one {# hidden character left out} other {# hidden characters left out}}',
  },
})
