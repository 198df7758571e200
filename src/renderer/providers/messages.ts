import { defineMessages } from '../../i18n/define-messages.ts'

export const providersMessages = defineMessages({
  title: { id: 'providers.title', defaultMessage: 'Providers' },
  subtitle: {
    id: 'providers.subtitle',
    defaultMessage:
      "Where your models run: the Quorvane MLX engine on your Macs, and the cloud providers you've signed in to. Turn them into nodes under Nodes.",
  },
  sections: { id: 'providers.sections', defaultMessage: 'Providers sections' },
  tabMlx: { id: 'providers.tabMlx', defaultMessage: 'Quorvane MLX' },
})

export const quorvaneSwarmMessages = defineMessages({
  tabCloud: { id: 'quorvaneSwarm.tabCloud', defaultMessage: 'Cloud Providers' },
})
