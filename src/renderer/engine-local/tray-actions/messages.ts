import { defineMessages } from '../../../i18n/define-messages.ts'

export const trayMessages = defineMessages({
  unmountAction: { id: 'mlxTray.unmountAction', defaultMessage: 'Unmount the MLX engine' },
  stopSplitAction: { id: 'mlxTray.stopSplitAction', defaultMessage: 'Stop the split' },
  stopRemoteAction: { id: 'mlxTray.stopRemoteAction', defaultMessage: 'Stop serving from the other Mac' },
  runHereAction: { id: 'mlxTray.runHereAction', defaultMessage: 'Run on this Mac instead' },
  stopWaitingAction: { id: 'mlxTray.stopWaitingAction', defaultMessage: 'Stop waiting for it' },
  mountFailed: { id: 'mlxTray.mountFailed', defaultMessage: 'Could not mount the MLX engine' },
  unmountFailed: { id: 'mlxTray.unmountFailed', defaultMessage: 'Could not unmount the MLX engine' },
  remoteStopFailed: { id: 'mlxTray.remoteStopFailed', defaultMessage: 'Could not stop serving from the other Mac' },
  distributedStopFailed: { id: 'mlxTray.distributedStopFailed', defaultMessage: 'Could not stop the split' },
  distributedStopUnverified: {
    id: 'mlxTray.distributedStopUnverified',
    defaultMessage: 'The split’s stop was not verified: {steps}',
  },
  noModel: {
    id: 'mlxTray.noModel',
    defaultMessage: 'No model is configured to mount. Pick one in Providers › Quorvane MLX.',
  },
})
