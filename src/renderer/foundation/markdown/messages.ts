import { defineMessages } from '../../../i18n/define-messages.ts'

export const markdownMessages = defineMessages({
  copyCode: { id: 'markdownContent.copyCode', defaultMessage: 'Copy code' },
  openExternalLink: { id: 'markdownContent.openExternalLink', defaultMessage: 'Open External Link' },
  openProtocolLink: { id: 'markdownContent.openProtocolLink', defaultMessage: 'Open {protocol} link?' },
  thisWillOpen: { id: 'markdownContent.thisWillOpen', defaultMessage: 'This will open: {href}' },
  open: { id: 'markdownContent.open', defaultMessage: 'Open' },
  cancel: { id: 'markdownContent.cancel', defaultMessage: 'Cancel' },
  failedToOpenLink: { id: 'markdownContent.failedToOpenLink', defaultMessage: 'Failed to Open Link' },
  noApplicationFound: {
    id: 'markdownContent.noApplicationFound',
    defaultMessage: 'No application found to open this link.',
  },
  noSuchFile: { id: 'markdownContent.noSuchFile', defaultMessage: 'This file doesn’t exist on this computer.' },
})

export const announcementMessages = defineMessages({
  gotIt: { id: 'announcementModal.gotIt', defaultMessage: 'Got it!' },
})

export const pictureMessages = defineMessages({
  show: { id: 'markdownContent.showPicture', defaultMessage: 'Show picture from {host}' },
  outside: {
    id: 'markdownContent.pictureOutside',
    defaultMessage: 'This picture isn’t shown because it’s outside the chat’s folder.',
  },
  unreadable: { id: 'markdownContent.pictureUnreadable', defaultMessage: 'This file can’t be shown as a picture.' },
})

export const taskBoxMessages = defineMessages({
  done: { id: 'taskBox.done', defaultMessage: 'Done' },
})
