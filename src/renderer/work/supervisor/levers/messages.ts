import { defineMessages } from '../../../../i18n/define-messages.ts'

export const leverSettingsMessages = {
  ...defineMessages({
    title: { id: 'supervisor.settings.title', defaultMessage: 'Supervisor' },
    intro: {
      id: 'supervisor.settings.intro',
      defaultMessage:
        'Every lever the Supervisor decides with. A value set here is saved at once and used from the next launch, so a running session never sees it change. An environment variable beats a saved value.',
    },
    search: { id: 'supervisor.settings.search', defaultMessage: 'Find a lever' },
    sourceEnv: { id: 'supervisor.settings.sourceEnv', defaultMessage: 'From the environment' },
    sourceConfig: { id: 'supervisor.settings.sourceConfig', defaultMessage: 'Saved' },
    save: { id: 'supervisor.settings.save', defaultMessage: 'Save' },
    reset: { id: 'supervisor.settings.reset', defaultMessage: 'Back to default' },
    off: { id: 'supervisor.settings.off', defaultMessage: 'Off' },
    on: { id: 'supervisor.settings.on', defaultMessage: 'On' },
    blankOff: { id: 'supervisor.settings.blankOff', defaultMessage: 'Blank is off' },
    listHint: { id: 'supervisor.settings.listHint', defaultMessage: 'One per line' },
    reasonTitle: { id: 'supervisor.settings.reasonTitle', defaultMessage: 'Why turn the barrier off?' },
    reasonBody: {
      id: 'supervisor.settings.reasonBody',
      defaultMessage:
        'With this on, a job a person starts may run with no write barrier. The reason goes into the audit with your click.',
    },
    reasonConfirm: { id: 'supervisor.settings.reasonConfirm', defaultMessage: 'Turn it off, with this reason' },
    cancel: { id: 'supervisor.settings.cancel', defaultMessage: 'Cancel' },
  }),
  ...defineMessages({
    loadFailed: { id: 'supervisor.settings.loadFailed', defaultMessage: 'The engine did not answer: {error}' },
    refused: { id: 'supervisor.settings.refused', defaultMessage: 'Not saved: {error}' },
    resolved: { id: 'supervisor.settings.resolved', defaultMessage: 'In use: {value}' },
    savedNext: { id: 'supervisor.settings.savedNext', defaultMessage: 'Saved {value}, used from the next launch' },
    default: { id: 'supervisor.settings.default', defaultMessage: 'Default {value}' },
    envLocked: {
      id: 'supervisor.settings.envLocked',
      defaultMessage: '{key} is set in the environment, which beats anything saved here.',
    },
    rejected: { id: 'supervisor.settings.rejected', defaultMessage: 'Refused value: {why}' },
    kindsChosen: { id: 'supervisor.settings.kindsChosen', defaultMessage: '{n} kinds' },
  }),
}
