import { defineMessages } from '../../../i18n/define-messages.ts'

export const settingsMessages = defineMessages({
  appearanceTitle: { id: 'settings.appearance.title', defaultMessage: 'Appearance' },
  appearanceDescription: {
    id: 'settings.appearance.description',
    defaultMessage: 'Configure how Vesk appears on your system',
  },
  notificationsTitle: { id: 'settings.notifications.title', defaultMessage: 'Notifications' },
  notificationsDescription: {
    id: 'settings.notifications.description',
    defaultMessage: 'Notifications are managed by your OS - {link}',
  },
  notificationsConfigGuide: { id: 'settings.notifications.configGuide', defaultMessage: 'Configuration guide' },
  notificationsOpenSettings: { id: 'settings.notifications.openSettings', defaultMessage: 'Open Settings' },
  notificationsTaskTitle: { id: 'settings.notifications.task.title', defaultMessage: 'Task completion notifications' },
  notificationsTaskDescription: {
    id: 'settings.notifications.task.description',
    defaultMessage: 'Notify when Vesk finishes a task while the window is in the background',
  },
  menuBarIconTitle: { id: 'settings.menuBarIcon.title', defaultMessage: 'Menu bar icon' },
  menuBarIconDescription: { id: 'settings.menuBarIcon.description', defaultMessage: 'Show Vesk in the menu bar' },
  iconRefused: { id: 'settings.iconRefused', defaultMessage: 'Your system didn’t allow the change.' },
  dockIconTitle: { id: 'settings.dockIcon.title', defaultMessage: 'Dock icon' },
  dockIconDescription: { id: 'settings.dockIcon.description', defaultMessage: 'Show Vesk in the dock' },
  preventSleepTitle: { id: 'settings.preventSleep.title', defaultMessage: 'Prevent Sleep' },
  preventSleepDescription: {
    id: 'settings.preventSleep.description',
    defaultMessage:
      'Keep your computer from going to sleep while Vesk is open (the screen can still turn off and lock)',
  },
  preventSleepFailed: { id: 'settings.preventSleep.failed', defaultMessage: 'Prevent Sleep is not working: {reason}' },
  costTrackingTitle: { id: 'settings.costTracking.title', defaultMessage: 'Cost Tracking' },
  costTrackingDescription: {
    id: 'settings.costTracking.description',
    defaultMessage: 'Show model pricing and usage costs',
  },
  lmStudioFleetTitle: { id: 'settings.lmStudioFleet.title', defaultMessage: 'Show LM Studio fleet (legacy)' },
  lmStudioFleetDescription: {
    id: 'settings.lmStudioFleet.description',
    defaultMessage:
      'Bring back the LM Studio-discovered fleet rows and node status across the app. Off, nothing polls LM Studio and no discovered rows render.',
  },
  themeTitle: { id: 'settings.theme.title', defaultMessage: 'Theme' },
  themeDescription: { id: 'settings.theme.description', defaultMessage: 'Customize the look and feel of Vesk' },
  languageTitle: { id: 'settings.language.title', defaultMessage: 'Language' },
  languageDescription: { id: 'settings.language.description', defaultMessage: 'Choose the display language for Vesk' },
  helpTitle: { id: 'settings.help.title', defaultMessage: 'Help & feedback' },
  helpDescription: {
    id: 'settings.help.description',
    defaultMessage: 'Help us improve Vesk by reporting issues or requesting new features',
  },
  helpShowTour: { id: 'settings.help.showTour', defaultMessage: 'Vesk Shows You Around' },
  helpReportBug: { id: 'settings.help.reportBug', defaultMessage: 'Report a Bug' },
  helpRequestFeature: { id: 'settings.help.requestFeature', defaultMessage: 'Request a Feature' },
  versionTitle: { id: 'settings.version.title', defaultMessage: 'Version' },
  updatesTitle: { id: 'settings.updates.title', defaultMessage: 'Updates' },
  updatesDescription: {
    id: 'settings.updates.description',
    defaultMessage: 'Check for and install updates to keep Vesk running at her best',
  },
  notificationsModalTitle: { id: 'settings.notifications.modal.title', defaultMessage: 'How to Enable Notifications' },
  notificationsModalMacInstructions: {
    id: 'settings.notifications.modal.macInstructions',
    defaultMessage: 'To enable notifications on macOS:',
  },
  notificationsModalWinInstructions: {
    id: 'settings.notifications.modal.winInstructions',
    defaultMessage: 'To enable notifications on Windows:',
  },
  close: { id: 'settings.close', defaultMessage: 'Close' },
  notificationsModalMacStep1: {
    id: 'settings.notifications.modal.macStep1',
    defaultMessage: 'Open System Preferences',
  },
  notificationsModalMacStep2: { id: 'settings.notifications.modal.macStep2', defaultMessage: 'Click on Notifications' },
  notificationsModalMacStep3: {
    id: 'settings.notifications.modal.macStep3',
    defaultMessage: 'Find and select Vesk in the application list',
  },
  notificationsModalMacStep4: {
    id: 'settings.notifications.modal.macStep4',
    defaultMessage: 'Enable notifications and adjust settings as desired',
  },
  notificationsModalWinStep1: { id: 'settings.notifications.modal.winStep1', defaultMessage: 'Open Settings' },
  notificationsModalWinStep2: {
    id: 'settings.notifications.modal.winStep2',
    defaultMessage: 'Go to System > Notifications',
  },
  notificationsModalWinStep3: {
    id: 'settings.notifications.modal.winStep3',
    defaultMessage: 'Find and select Vesk in the application list',
  },
  notificationsModalWinStep4: {
    id: 'settings.notifications.modal.winStep4',
    defaultMessage: 'Toggle notifications on and adjust settings as desired',
  },
  languageSystemDefault: { id: 'settings.language.systemDefault', defaultMessage: 'System Default' },
  languageEnglish: { id: 'settings.language.english', defaultMessage: 'English' },
  languageSpanish: { id: 'settings.language.spanish', defaultMessage: 'Spanish' },
  languageFrench: { id: 'settings.language.french', defaultMessage: 'French' },
  languageGerman: { id: 'settings.language.german', defaultMessage: 'German' },
  languageItalian: { id: 'settings.language.italian', defaultMessage: 'Italian' },
  languagePortuguese: { id: 'settings.language.portuguese', defaultMessage: 'Portuguese' },
  languageIndonesian: { id: 'settings.language.indonesian', defaultMessage: 'Indonesian' },
  languageMalay: { id: 'settings.language.malay', defaultMessage: 'Malay' },
  languageVietnamese: { id: 'settings.language.vietnamese', defaultMessage: 'Vietnamese' },
  languageHindi: { id: 'settings.language.hindi', defaultMessage: 'Hindi' },
  languageJapanese: { id: 'settings.language.japanese', defaultMessage: 'Japanese' },
  languageKorean: { id: 'settings.language.korean', defaultMessage: 'Korean' },
  languageRussian: { id: 'settings.language.russian', defaultMessage: 'Russian' },
  languageTurkish: { id: 'settings.language.turkish', defaultMessage: 'Turkish' },
  languageZhCN: { id: 'settings.language.zhCN', defaultMessage: 'Chinese (Simplified)' },
  languageZhTW: { id: 'settings.language.zhTW', defaultMessage: 'Chinese (Traditional)' },
})

export const telemetrySettingsMessages = defineMessages({
  title: { id: 'telemetrySettings.title', defaultMessage: 'Privacy' },
  description: { id: 'telemetrySettings.description', defaultMessage: 'Control how your data is used' },
  toggleLabel: { id: 'telemetrySettings.toggleLabel', defaultMessage: 'Anonymous usage data' },
  toggleDescription: {
    id: 'telemetrySettings.toggleDescription',
    defaultMessage: 'Share anonymous usage statistics with the open-source marlo project.',
  },
  learnMore: { id: 'telemetrySettings.learnMore', defaultMessage: 'Learn more' },
  configErrorTitle: { id: 'telemetrySettings.configErrorTitle', defaultMessage: 'Configuration Error' },
  loadError: { id: 'telemetrySettings.loadError', defaultMessage: 'Failed to load telemetry settings.' },
  updateError: { id: 'telemetrySettings.updateError', defaultMessage: 'Failed to update telemetry settings.' },
})

export const engineGlanceSettingsMessages = defineMessages({
  title: { id: 'engineGlanceSettings.title', defaultMessage: 'Engine at a glance' },
  description: {
    id: 'engineGlanceSettings.description',
    defaultMessage:
      "The Engine's live card, small: what it is reading or writing, how fast, and which chat it serves. Click it to open the Engine.",
  },
  inApp: { id: 'engineGlanceSettings.inApp', defaultMessage: 'In the sidebar' },
  inAppDesc: {
    id: 'engineGlanceSettings.inAppDesc',
    defaultMessage:
      'At the foot of the sidebar, under your sessions. Hide it from the card itself; it comes back from the row it leaves in its place, or from here.',
  },
  desktopOptIn: {
    id: 'engineGlanceSettings.desktopOptIn',
    defaultMessage: 'Show a floating activity pill when Vesk is minimized or in the background',
  },
  desktopDescOptIn: {
    id: 'engineGlanceSettings.desktopDescOptIn',
    defaultMessage:
      'Off unless you tick it. A small pill over your other apps, in a corner you drag it to. Only its ⤢ button opens Vesk; dragging just moves it, and its ✕ hides it until a new job, run or split starts.',
  },
  desktopWhen: { id: 'engineGlanceSettings.desktopWhen', defaultMessage: 'When it floats' },
  desktopAway: { id: 'engineGlanceSettings.desktop.away', defaultMessage: 'While Vesk is in the background' },
  desktopBusy: { id: 'engineGlanceSettings.desktop.busy', defaultMessage: 'Whenever the engine works' },
  dismissedUntilNew: {
    id: 'engineGlanceSettings.dismissedUntilNew',
    defaultMessage: 'You closed it — hidden until something new starts.',
  },
  showAgain: { id: 'engineGlanceSettings.showAgain', defaultMessage: 'Show it again' },
})

export const mlxRestoreSettingsMessages = defineMessages({
  title: { id: 'mlxRestoreSettings.title', defaultMessage: 'Local model at launch' },
  description: {
    id: 'mlxRestoreSettings.description',
    defaultMessage: 'Whether opening Vesk brings back the local model that served before. Off by default.',
  },
  restore: { id: 'mlxRestoreSettings.restore', defaultMessage: 'Restore the local model at launch' },
  restoreDesc: {
    id: 'mlxRestoreSettings.restoreDesc',
    defaultMessage:
      'When Vesk starts, bring back the model you last started and did not stop: on this Mac, on another Mac over Quorvane Link, or split across Macs. Off: Vesk starts no model by herself; start one from Providers when you want it.',
  },
})
