import { defineMessages } from '../../../i18n/define-messages.ts'

export const appsViewMessages = defineMessages({
  errorLoading: { id: 'appsView.errorLoading', defaultMessage: 'Error loading apps: {error}' },
  retry: { id: 'appsView.retry', defaultMessage: 'Retry' },
  title: { id: 'appsView.title', defaultMessage: 'Apps' },
  description: {
    id: 'appsView.description',
    defaultMessage: 'Small apps from your MCP servers, and the ones I build for you in chat.',
  },
  importApp: { id: 'appsView.importApp', defaultMessage: 'Import app' },
  loading: { id: 'appsView.loading', defaultMessage: 'Loading apps...' },
  noAppsTitle: { id: 'appsView.noAppsTitle', defaultMessage: 'No apps yet' },
  noAppsDescription: {
    id: 'appsView.noAppsDescription',
    defaultMessage:
      "Ask me for one in a chat and I'll build it; it shows up here. Someone sent you an app? Import it with the button above.",
  },
  retiredChatApp: { id: 'appsView.retiredChatApp', defaultMessage: 'Chat app retired' },
  retiredChatAppDetail: {
    id: 'appsView.retiredChatAppDetail',
    defaultMessage: 'We removed this feature because MCP sampling is no longer supported.',
  },
  customApp: { id: 'appsView.customApp', defaultMessage: 'Custom app' },
  launch: { id: 'appsView.launch', defaultMessage: 'Launch' },
  download: { id: 'appsView.download', defaultMessage: 'Save as HTML file' },
})

export const standaloneAppViewMessages = defineMessages({
  missingParams: { id: 'standaloneAppView.missingParams', defaultMessage: 'Missing required parameters' },
  failedToLoad: { id: 'standaloneAppView.failedToLoad', defaultMessage: 'Failed to Load App' },
  initializing: { id: 'standaloneAppView.initializing', defaultMessage: 'Initializing app...' },
})
