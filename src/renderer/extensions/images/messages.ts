import { defineMessages } from '../../../i18n/define-messages.ts'

export const imagesViewMessages = defineMessages({
  noPreview: { id: 'imagesView.noPreview', defaultMessage: 'The file is no longer there' },
  failed: { id: 'imagesView.failed', defaultMessage: 'Failed' },
  openSession: { id: 'imagesView.openSession', defaultMessage: 'Open session' },
  close: { id: 'imagesView.close', defaultMessage: 'Close' },
  prompt: { id: 'imagesView.prompt', defaultMessage: 'Prompt' },
  model: { id: 'imagesView.model', defaultMessage: 'Model' },
  size: { id: 'imagesView.size', defaultMessage: 'Size' },
  seed: { id: 'imagesView.seed', defaultMessage: 'Seed' },
  steps: { id: 'imagesView.steps', defaultMessage: 'Steps' },
  renderTime: { id: 'imagesView.renderTime', defaultMessage: 'Render time' },
  created: { id: 'imagesView.created', defaultMessage: 'Created' },
  savedTo: { id: 'imagesView.savedTo', defaultMessage: 'Saved to' },
  file: { id: 'imagesView.file', defaultMessage: 'Library copy' },
  error: { id: 'imagesView.error', defaultMessage: 'Error' },
  reveal: { id: 'imagesView.reveal', defaultMessage: 'Reveal in Finder' },
  copyPath: { id: 'imagesView.copyPath', defaultMessage: 'Copy path' },
  copied: { id: 'imagesView.copied', defaultMessage: 'Path copied' },
  delete: { id: 'imagesView.delete', defaultMessage: 'Delete' },
  deleteTitle: { id: 'imagesView.deleteTitle', defaultMessage: 'Delete this image?' },
  deleteMessageKeepsCopy: {
    id: 'imagesView.deleteMessageKeepsCopy',
    defaultMessage:
      'The library copy {file} is removed from disk and from the library. The copy saved to {savedTo} stays where it is. There is no undo.',
  },
  deleteMessage: {
    id: 'imagesView.deleteMessage',
    defaultMessage: 'The file {file} is removed from disk and from the library. There is no undo.',
  },
  keep: { id: 'imagesView.keep', defaultMessage: 'Keep it' },
  deleteFailed: { id: 'imagesView.deleteFailed', defaultMessage: 'The image could not be deleted' },
  title: { id: 'imagesView.title', defaultMessage: 'Images' },
  subtitle: { id: 'imagesView.subtitle', defaultMessage: 'Pictures Vesk made with its image tools, newest first.' },
  count: { id: 'imagesView.count', defaultMessage: '{count, plural, one {# image} other {# images}}' },
  refresh: { id: 'imagesView.refresh', defaultMessage: 'Refresh' },
  loading: { id: 'imagesView.loading', defaultMessage: 'Reading the image library…' },
  loadFailed: { id: 'imagesView.loadFailed', defaultMessage: 'Could not load images: {error}' },
  tryAgain: { id: 'imagesView.tryAgain', defaultMessage: 'Try again' },
  emptyTitle: { id: 'imagesView.emptyTitle', defaultMessage: 'No images yet' },
  emptyBody: {
    id: 'imagesView.emptyBody',
    defaultMessage:
      'Switch on Image Generation on the MCPs page, then ask Vesk for a picture in a chat. Every render lands here.',
  },
})

export const generatedImageInlineMessages = defineMessages({
  rendering: { id: 'generatedImageInline.rendering', defaultMessage: 'Rendering image…' },
  alt: { id: 'generatedImageInline.alt', defaultMessage: 'Generated image' },
})
