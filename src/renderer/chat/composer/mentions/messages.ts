import { defineMessages } from '../../../../i18n/define-messages.ts'

export const mentionPopoverMessages = defineMessages({
  commandsLabel: { id: 'mentionPopover.commandsLabel', defaultMessage: 'Commands' },
  mentionsLabel: { id: 'mentionPopover.mentionsLabel', defaultMessage: 'Mention suggestions' },
  scanningFiles: { id: 'mentionPopover.scanningFiles', defaultMessage: 'Scanning files...' },
  loadingCommands: { id: 'mentionPopover.loadingCommands', defaultMessage: 'Loading commands...' },
  itemsFound: {
    id: 'mentionPopover.itemsFound',
    defaultMessage: '{count, plural, one {# item} other {# items}} found',
  },
  noItemsFound: { id: 'mentionPopover.noItemsFound', defaultMessage: 'No items found matching "{query}"' },
  noCommandsFound: { id: 'mentionPopover.noCommandsFound', defaultMessage: 'No commands found matching "{query}"' },
  ofProject: { id: 'mentionPopover.ofProject', defaultMessage: 'From this project' },
})
