import { defineMessages } from '../../../../i18n/define-messages.ts'

export const mcpAppRendererMessages = defineMessages({
  appFallbackTitle: { id: 'mcpAppRenderer.appFallbackTitle', defaultMessage: 'App' },
  pictureInPicture: { id: 'mcpAppRenderer.pictureInPicture', defaultMessage: 'Picture-in-Picture' },
  exitFullscreenTitle: { id: 'mcpAppRenderer.exitFullscreenTitle', defaultMessage: 'Exit fullscreen (Esc)' },
  exitFullscreen: { id: 'mcpAppRenderer.exitFullscreen', defaultMessage: 'Exit fullscreen' },
  fullscreen: { id: 'mcpAppRenderer.fullscreen', defaultMessage: 'Fullscreen' },
  close: { id: 'mcpAppRenderer.close', defaultMessage: 'Close' },
  movePipWindow: {
    id: 'mcpAppRenderer.movePipWindow',
    defaultMessage: 'Move Picture-in-Picture window (use arrow keys)',
  },
  playingInPip: { id: 'mcpAppRenderer.playingInPip', defaultMessage: 'Playing in Picture-in-Picture' },
  invalidUrl: { id: 'mcpAppRenderer.invalidUrl', defaultMessage: 'Invalid URL' },
  openExternalLinkTitle: { id: 'mcpAppRenderer.openExternalLinkTitle', defaultMessage: 'Open External Link' },
  openProtocolLink: { id: 'mcpAppRenderer.openProtocolLink', defaultMessage: 'Open {protocol} link?' },
  openLinkDetail: { id: 'mcpAppRenderer.openLinkDetail', defaultMessage: 'This will open: {url}' },
  cancelButton: { id: 'mcpAppRenderer.cancelButton', defaultMessage: 'Cancel' },
  openButton: { id: 'mcpAppRenderer.openButton', defaultMessage: 'Open' },
  failedToLoadResource: { id: 'mcpAppRenderer.failedToLoadResource', defaultMessage: 'Failed to load resource' },
  failedToInitSandbox: {
    id: 'mcpAppRenderer.failedToInitSandbox',
    defaultMessage: 'Failed to initialize sandbox proxy',
  },
})
