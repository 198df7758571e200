import { defineMessages } from '../../../i18n/define-messages.ts'

export const launcherMessages = defineMessages({
  settling: {
    id: 'benchmarkLaunch.settling',
    defaultMessage: 'The run starts as soon as its settings are loaded and saved.',
  },
  refused: { id: 'benchmarkLaunch.refused', defaultMessage: 'The run didn’t start. {reason}' },
  notVivodsLimit: {
    id: 'benchmarkLaunch.notVivodsLimit',
    defaultMessage: 'Your {limit} limit only applies to Tarrock’s single-model runs. It won’t stop a Vivod run.',
  },
  runsHere: {
    id: 'benchmarkLaunch.runsHere',
    defaultMessage:
      'Benchmarks run on this computer, with the provider keys, hosts and nodes set up here. The keys, hosts and nodes listed below belong to the engine at {host}.',
  },
})
