import { defineMessages } from '../../../i18n/define-messages.ts'

export const launcherMessages = defineMessages({
  settling: {
    id: 'benchmarkLaunch.settling',
    defaultMessage: 'The run begins as soon as its settings are read and saved.',
  },
  refused: { id: 'benchmarkLaunch.refused', defaultMessage: 'The run was not started. {reason}' },
  notVivodsLimit: {
    id: 'benchmarkLaunch.notVivodsLimit',
    defaultMessage: 'Your limit of {limit} is for Tarrock’s single models. It does not stop a Vivod run.',
  },
  runsHere: {
    id: 'benchmarkLaunch.runsHere',
    defaultMessage:
      'A benchmark runs on this computer, with the provider keys, hosts and nodes that are set up here. The ones below are those of the engine at {host}.',
  },
})
