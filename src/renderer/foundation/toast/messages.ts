import { defineMessages } from '../../../i18n/define-messages.ts'

export const groupedExtensionLoadingToastMessages = defineMessages({
  loadingExtensions: {
    id: 'groupedExtensionLoadingToast.loadingExtensions',
    defaultMessage: 'Loading {count, plural, one {# extension} other {# extensions}}...',
  },
  successfullyLoaded: {
    id: 'groupedExtensionLoadingToast.successfullyLoaded',
    defaultMessage: 'Successfully loaded {count, plural, one {# extension} other {# extensions}}',
  },
  partiallyLoaded: {
    id: 'groupedExtensionLoadingToast.partiallyLoaded',
    defaultMessage: 'Loaded {successCount}/{totalCount, plural, one {# extension} other {# extensions}}',
  },
  failedToLoad: {
    id: 'groupedExtensionLoadingToast.failedToLoad',
    defaultMessage: '{count, plural, one {# extension} other {# extensions}} failed to load',
  },
  failedToAddExtension: {
    id: 'groupedExtensionLoadingToast.failedToAddExtension',
    defaultMessage: 'Failed to add extension',
  },
  copied: { id: 'groupedExtensionLoadingToast.copied', defaultMessage: 'Copied!' },
  copyError: { id: 'groupedExtensionLoadingToast.copyError', defaultMessage: 'Copy error' },
  showLess: { id: 'groupedExtensionLoadingToast.showLess', defaultMessage: 'Show less' },
  showDetails: { id: 'groupedExtensionLoadingToast.showDetails', defaultMessage: 'Show details' },
  collapseDetails: { id: 'groupedExtensionLoadingToast.collapseDetails', defaultMessage: 'Collapse details' },
  expandDetails: { id: 'groupedExtensionLoadingToast.expandDetails', defaultMessage: 'Expand details' },
  statusLoading: { id: 'groupedExtensionLoadingToast.statusLoading', defaultMessage: 'Loading' },
  statusLoaded: { id: 'groupedExtensionLoadingToast.statusLoaded', defaultMessage: 'Loaded' },
  statusPartial: { id: 'groupedExtensionLoadingToast.statusPartial', defaultMessage: 'Partially loaded' },
  statusFailed: { id: 'groupedExtensionLoadingToast.statusFailed', defaultMessage: 'Failed' },
})
