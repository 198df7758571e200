import { defineMessages } from '../../../i18n/define-messages.ts'

export const freeMemoryEntryMessages = defineMessages({
  open: { id: 'freeMemoryEntry.open', defaultMessage: 'Free up memory' },
})

export const freeMemoryMessages = defineMessages({
  title: { id: 'freeMemory.title', defaultMessage: 'Free up memory on {mac}' },
  loading: { id: 'freeMemory.loading', defaultMessage: 'Measuring what holds memory…' },
  readFailed: { id: 'freeMemory.readFailed', defaultMessage: 'Could not measure memory: {reason}' },
  budget: { id: 'freeMemory.budget', defaultMessage: '<b>{free} GB</b> free for a model, of {total} GB' },
  fitsByMarloOwned: {
    id: 'freeMemory.fitsByMarloOwned',
    defaultMessage: 'Freeing Vesk’s own memory (<b>{gb} GB</b>) is enough for this model.',
  },
  fitsWithApps: {
    id: 'freeMemory.fitsWithApps',
    defaultMessage: 'This model fits after freeing <b>{gb} GB</b>: Vesk’s own memory and quitting {apps}.',
  },
  fitsWithAppsOnly: {
    id: 'freeMemory.fitsWithAppsOnly',
    defaultMessage: 'This model fits after quitting {apps}, which frees <b>{gb} GB</b>.',
  },
  cannotFit: {
    id: 'freeMemory.cannotFit',
    defaultMessage: 'Even freeing everything listed here (<b>{gb} GB</b>) leaves this model <b>{short} GB</b> short.',
  },
  altSmaller: { id: 'freeMemory.altSmaller', defaultMessage: 'A smaller variant fits: {model} (needs <b>{gb} GB</b>)' },
  altPeer: { id: 'freeMemory.altPeer', defaultMessage: 'Run it on {mac} instead (<b>{gb} GB</b> free there)' },
  altPeerNoFree: { id: 'freeMemory.altPeerNoFree', defaultMessage: 'Run it on <b>{mac}</b> instead' },
  freeOwn: { id: 'freeMemory.freeOwn', defaultMessage: 'Free Vesk’s own ({gb} GB)' },
  nothingOwn: { id: 'freeMemory.nothingOwn', defaultMessage: 'Vesk holds no memory she can free' },
  quit: { id: 'freeMemory.quit', defaultMessage: 'Quit' },
  quitTitle: { id: 'freeMemory.quitTitle', defaultMessage: 'Quit {app}?' },
  quitBody: {
    id: 'freeMemory.quitBody',
    defaultMessage:
      'Vesk asks {app} on {mac} to quit the normal way. Save your work there first: anything unsaved may be lost.',
  },
  quitConfirm: { id: 'freeMemory.quitConfirm', defaultMessage: 'Quit {app}' },
  keep: { id: 'freeMemory.keep', defaultMessage: 'Keep it open' },
  forceStop: { id: 'freeMemory.forceStop', defaultMessage: 'Force stop' },
  forceStopTitle: { id: 'freeMemory.forceStopTitle', defaultMessage: 'Force stop {app}?' },
  forceStopBody: {
    id: 'freeMemory.forceStopBody',
    defaultMessage:
      '{app} did not quit when asked, maybe because it has unsaved work. Force stop ends it on {mac} without saving. Unsaved work in {app} is lost.',
  },
  forceStopConfirm: { id: 'freeMemory.forceStopConfirm', defaultMessage: 'Force stop {app}' },
  remoteQuitOff: {
    id: 'freeMemory.remoteQuitOff',
    defaultMessage:
      '{mac} does not let other Macs quit its apps or unload its model servers, so from here only Vesk’s own memory can be freed. To allow it, open Vesk on {mac}, go to Settings › App and turn on “Let linked Macs quit apps on this Mac”. Or quit them on {mac} itself.',
  },
  onlyThere: { id: 'freeMemory.onlyThere', defaultMessage: 'Only on {mac}' },
  after: {
    id: 'freeMemory.after',
    defaultMessage: 'Before <b>{before} GB</b> free, now <b>{after} GB</b> free (freed {freed} GB).',
  },
  afterFits: { id: 'freeMemory.afterFits', defaultMessage: 'The model fits now.' },
  afterShort: { id: 'freeMemory.afterShort', defaultMessage: 'Still <b>{gb} GB</b> short.' },
  itemFailed: { id: 'freeMemory.itemFailed', defaultMessage: '{label}: {message}' },
  freeFailed: { id: 'freeMemory.freeFailed', defaultMessage: 'Could not free memory: {reason}' },
  close: { id: 'freeMemory.close', defaultMessage: 'Close' },
  unload: { id: 'freeMemory.unload', defaultMessage: 'Unload' },
  unloadTitle: { id: 'freeMemory.unloadTitle', defaultMessage: 'Unload {server}?' },
  unloadBody: {
    id: 'freeMemory.unloadBody',
    defaultMessage:
      'Vesk unloads the models {server} holds on {mac} (an MLX engine is asked to stop). Whatever uses it has to load them again.',
  },
  unloadInUse: { id: 'freeMemory.unloadInUse', defaultMessage: 'In use right now, this stops their work:' },
  unloadConfirm: { id: 'freeMemory.unloadConfirm', defaultMessage: 'Unload {server}' },
  keepRunning: { id: 'freeMemory.keepRunning', defaultMessage: 'Keep it running' },
  usedBy: { id: 'freeMemory.usedBy', defaultMessage: 'In use: {who}' },
  protectedChip: { id: 'freeMemory.protectedChip', defaultMessage: 'Protected' },
  neverTouchReason: { id: 'freeMemory.neverTouchReason', defaultMessage: 'on the never-touch list ({entry})' },
  leftAlone: { id: 'freeMemory.leftAlone', defaultMessage: 'Left alone' },
  nuclearOpen: { id: 'freeMemory.nuclearOpen', defaultMessage: 'Free everything except protected' },
  nuclearIntro: {
    id: 'freeMemory.nuclearIntro',
    defaultMessage:
      'Everything nobody is using is ticked. Untick what you want to keep. Protected items are never touched.',
  },
  nuclearMarloOwn: { id: 'freeMemory.nuclearMarloOwn', defaultMessage: 'Vesk’s own memory' },
  nuclearTotal: { id: 'freeMemory.nuclearTotal', defaultMessage: 'Ticked: <b>{gb} GB</b>' },
  nuclearFree: { id: 'freeMemory.nuclearFree', defaultMessage: 'Free {gb} GB' },
  nuclearBack: { id: 'freeMemory.nuclearBack', defaultMessage: 'Back' },
  nuclearProtectedHead: { id: 'freeMemory.nuclearProtectedHead', defaultMessage: 'Never touched' },
  nuclearConfirmTitle: { id: 'freeMemory.nuclearConfirmTitle', defaultMessage: 'Free {gb} GB on {mac}?' },
  nuclearConfirmBody: {
    id: 'freeMemory.nuclearConfirmBody',
    defaultMessage:
      'Vesk asks each ticked app to quit and unloads each ticked model server. Apps are asked to quit. An app that does not quit is left running and reported, not stopped. Protected items are never touched.',
  },
  nuclearConfirmKeep: { id: 'freeMemory.nuclearConfirmKeep', defaultMessage: 'Keep everything' },
  catMarloEngine: { id: 'freeMemory.cat.marloEngine', defaultMessage: 'Vesk’s engines' },
  catMarloOrphan: { id: 'freeMemory.cat.marloOrphan', defaultMessage: 'Left over by Vesk' },
  catAiServer: { id: 'freeMemory.cat.aiServer', defaultMessage: 'Model servers' },
  catJob: { id: 'freeMemory.cat.job', defaultMessage: 'Jobs' },
  catUserApp: { id: 'freeMemory.cat.userApp', defaultMessage: 'Apps' },
  catSystem: { id: 'freeMemory.cat.system', defaultMessage: 'macOS and the rest' },
  neverTouchUnread: {
    id: 'freeMemory.neverTouchUnread',
    defaultMessage: 'Could not read your never-touch list, so only Vesk’s own memory can be freed: {reason}',
  },
  readAgain: { id: 'freeMemory.readAgain', defaultMessage: 'Read again' },
})
