import { defineMessages } from 'react-intl'

export const modelsBottomBarMessages = defineMessages({
  selectModel: { id: 'modelsBottomBar.selectModel', defaultMessage: 'Select Model' },
  currentModel: { id: 'modelsBottomBar.currentModel', defaultMessage: 'Current model' },
  resolvedModel: { id: 'modelsBottomBar.resolvedModel', defaultMessage: 'Resolved model' },
  checking: { id: 'modelsBottomBar.checking', defaultMessage: 'Checking…' },
  changeModel: { id: 'modelsBottomBar.changeModel', defaultMessage: 'Change Model' },
  changeProvider: { id: 'modelsBottomBar.changeProvider', defaultMessage: 'Change provider' },
  swarmDocs: { id: 'modelsBottomBar.swarmDocs', defaultMessage: 'Documentation' },
  quorvaneWebsite: { id: 'modelsBottomBar.quorvaneWebsite', defaultMessage: 'Quorvane website' },
})
