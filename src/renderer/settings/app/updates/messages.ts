import { defineMessages } from '../../../../i18n/define-messages.ts'

export const updateSectionMessages = defineMessages({
  currentVersion: { id: 'updateSection.currentVersion', defaultMessage: 'Current version' },
  loading: { id: 'updateSection.loading', defaultMessage: 'Loading...' },
  versionAvailable: { id: 'updateSection.versionAvailable', defaultMessage: '→ {version} available' },
  upToDate: { id: 'updateSection.upToDate', defaultMessage: '(up to date)' },
  checkForUpdates: { id: 'updateSection.checkForUpdates', defaultMessage: 'Check for Updates' },
  downloadNow: { id: 'updateSection.downloadNow', defaultMessage: 'Download Now' },
  installAndRestart: { id: 'updateSection.installAndRestart', defaultMessage: 'Install & Restart' },
  checking: { id: 'updateSection.checking', defaultMessage: 'Checking for updates...' },
  downloadingProgress: { id: 'updateSection.downloadingProgress', defaultMessage: 'Downloading update... {percent}%' },
  downloadReady: { id: 'updateSection.downloadReady', defaultMessage: 'Update downloaded and ready to install!' },
  latestVersion: { id: 'updateSection.latestVersion', defaultMessage: 'You are running the latest version!' },
  updateAvailable: { id: 'updateSection.updateAvailable', defaultMessage: 'Update available!' },
  versionIsAvailable: { id: 'updateSection.versionIsAvailable', defaultMessage: 'Version {version} is available' },
  downloadingUpdate: { id: 'updateSection.downloadingUpdate', defaultMessage: 'Downloading update...' },
  autoDownloadDisabledNote: {
    id: 'updateSection.autoDownloadDisabledNote',
    defaultMessage: 'Automatic download is disabled. Click "Download Now" to download manually.',
  },
  autoDownload: {
    id: 'updateSection.autoDownload',
    defaultMessage: 'Vesk will download the update in the background and install it the next time you quit or restart.',
  },
  autoInstallNote: { id: 'updateSection.autoInstallNote', defaultMessage: 'No manual install is needed.' },
  readyInstallAuto: {
    id: 'updateSection.readyInstallAuto',
    defaultMessage: "✓ Update is ready. Restart Vesk to finish installing it, or quit when you're done.",
  },
  installNowHint: { id: 'updateSection.installNowHint', defaultMessage: 'Click "Install & Restart" to update now.' },
  disableAutoDownload: {
    id: 'updateSection.disableAutoDownload',
    defaultMessage: 'Disable automatic update downloads',
  },
  disableAutoDownloadDesc: {
    id: 'updateSection.disableAutoDownloadDesc',
    defaultMessage: 'When enabled, Vesk will notify you of new versions but will not download them automatically.',
  },
  autoDownloadDisabledByEnv: {
    id: 'updateSection.autoDownloadDisabledByEnv',
    defaultMessage: 'Automatic downloads are disabled via the MARLO_DISABLE_AUTO_DOWNLOAD environment variable.',
  },
})
