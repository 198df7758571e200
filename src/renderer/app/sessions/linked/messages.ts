import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const controllerMessages = defineMessages<{
  catalogTitle: NoValues
  catalogDetail: NoValues
  catalogSync: NoValues
  catalogSearch: NoValues
  catalogArchived: NoValues
  catalogSignIn: NoValues
  catalogLoading: NoValues
  catalogEmpty: NoValues
  catalogNoSessions: NoValues
  catalogStale: NoValues
  catalogOnline: NoValues
  catalogOffline: NoValues
  catalogUpdateRequired: NoValues
  catalogOwner: { name: string }
  catalogCount: { count: number }
  workBack: NoValues
  workOwner: { name: string }
  workLoad: NoValues
  workReload: NoValues
  workRefreshLog: NoValues
  workTranscript: NoValues
  workJumpLatest: NoValues
  workLoadOlderMessages: NoValues
  workLoadingOlderMessages: NoValues
  workHistoryReset: NoValues
  workLoadOlder: NoValues
  workLoadingOlder: NoValues
  workHistoryPaused: NoValues
  workNoOutput: NoValues
  workUnavailable: NoValues
  workDeleted: NoValues
  workSend: NoValues
  workQueue: NoValues
  workSteer: NoValues
  workStop: NoValues
  workNote: NoValues
  workPause: NoValues
  workResume: NoValues
  workTick: NoValues
  workMessage: { name: string }
  workUncertain: NoValues
  workCheck: NoValues
  workRetry: NoValues
  workNoMessages: NoValues
  workUser: NoValues
  workAssistant: NoValues
  workContent: NoValues
  receiptAccepted: NoValues
  receiptWaiting: NoValues
  receiptDispatching: NoValues
  receiptDelivered: NoValues
  receiptRejected: NoValues
  receiptOutcomeUnknown: NoValues
  inputUnsupported: NoValues
  inputChoose: NoValues
  inputYes: NoValues
  inputNo: NoValues
  inputAnswer: NoValues
}>({
  catalogTitle: { id: 'controller.catalog.title', defaultMessage: 'Sessions across your Macs' },
  catalogDetail: {
    id: 'controller.catalog.detail',
    defaultMessage: 'Open history, answer requests and guide work on the Mac that owns it.',
  },
  catalogSync: { id: 'controller.catalog.sync', defaultMessage: 'Sync sessions' },
  catalogSearch: { id: 'controller.catalog.search', defaultMessage: 'Search linked sessions' },
  catalogArchived: { id: 'controller.catalog.archived', defaultMessage: 'Include archived sessions' },
  catalogSignIn: {
    id: 'controller.catalog.signIn',
    defaultMessage:
      'Sign in to Quorvane Link under Providers → Quorvane MLX → My Macs, then connect to see your Macs here.',
  },
  catalogLoading: { id: 'controller.catalog.loading', defaultMessage: 'Connecting to your linked Macs…' },
  catalogEmpty: { id: 'controller.catalog.empty', defaultMessage: 'No compatible linked Macs are available.' },
  catalogNoSessions: { id: 'controller.catalog.noSessions', defaultMessage: 'No matching sessions on this Mac.' },
  catalogStale: { id: 'controller.catalog.stale', defaultMessage: 'Saved state — reconnecting' },
  catalogOnline: { id: 'controller.catalog.online', defaultMessage: 'Online' },
  catalogOffline: { id: 'controller.catalog.offline', defaultMessage: 'Offline' },
  catalogUpdateRequired: { id: 'controller.catalog.updateRequired', defaultMessage: 'Vesk update required' },
  catalogOwner: { id: 'controller.catalog.owner', defaultMessage: 'Owner: {name}' },
  catalogCount: {
    id: 'controller.catalog.count',
    defaultMessage: '{count, plural, one {# session} other {# sessions}}',
  },
  workBack: { id: 'controller.work.back', defaultMessage: 'All linked sessions' },
  workOwner: { id: 'controller.work.owner', defaultMessage: 'Runs on {name}' },
  workLoad: { id: 'controller.work.load', defaultMessage: 'Loading from the owner Mac…' },
  workReload: { id: 'controller.work.reload', defaultMessage: 'Reload owner state' },
  workRefreshLog: { id: 'controller.work.refreshLog', defaultMessage: 'Refresh log' },
  workTranscript: { id: 'controller.work.transcript', defaultMessage: 'Session transcript' },
  workJumpLatest: { id: 'controller.work.jumpLatest', defaultMessage: 'Jump to latest' },
  workLoadOlderMessages: { id: 'controller.work.loadOlderMessages', defaultMessage: 'Load older messages' },
  workLoadingOlderMessages: { id: 'controller.work.loadingOlderMessages', defaultMessage: 'Loading older messages…' },
  workHistoryReset: {
    id: 'controller.work.historyReset',
    defaultMessage: 'Saved history is no longer valid. Older messages must be loaded again.',
  },
  workLoadOlder: { id: 'controller.work.loadOlder', defaultMessage: 'Load older output' },
  workLoadingOlder: { id: 'controller.work.loadingOlder', defaultMessage: 'Loading older output…' },
  workHistoryPaused: {
    id: 'controller.work.historyPaused',
    defaultMessage: 'Automatic log refresh is paused while viewing older output.',
  },
  workNoOutput: { id: 'controller.work.noOutput', defaultMessage: 'No log output yet.' },
  workUnavailable: {
    id: 'controller.work.unavailable',
    defaultMessage: 'The owner is unavailable. Saved content may be out of date; controls are disabled.',
  },
  workDeleted: {
    id: 'controller.work.deleted',
    defaultMessage: 'This work was deleted or is no longer shared by its owner.',
  },
  workSend: { id: 'controller.work.send', defaultMessage: 'Send' },
  workQueue: { id: 'controller.work.queue', defaultMessage: 'Queue next message' },
  workSteer: { id: 'controller.work.steer', defaultMessage: 'Steer current run' },
  workStop: { id: 'controller.work.stop', defaultMessage: 'Stop current run' },
  workNote: { id: 'controller.work.note', defaultMessage: 'Add note' },
  workPause: { id: 'controller.work.pause', defaultMessage: 'Pause' },
  workResume: { id: 'controller.work.resume', defaultMessage: 'Resume' },
  workTick: { id: 'controller.work.tick', defaultMessage: 'Run a tick' },
  workMessage: { id: 'controller.work.message', defaultMessage: 'Message for this session on {name}' },
  workUncertain: {
    id: 'controller.work.uncertain',
    defaultMessage: 'Acknowledgement not received. Check the receipt or retry this same command.',
  },
  workCheck: { id: 'controller.work.check', defaultMessage: 'Check receipt' },
  workRetry: { id: 'controller.work.retry', defaultMessage: 'Retry same command' },
  workNoMessages: { id: 'controller.work.noMessages', defaultMessage: 'No visible messages yet.' },
  workUser: { id: 'controller.work.user', defaultMessage: 'You' },
  workAssistant: { id: 'controller.work.assistant', defaultMessage: 'Vesk' },
  workContent: { id: 'controller.work.content', defaultMessage: 'Message details' },
  receiptAccepted: { id: 'controller.receipt.accepted', defaultMessage: 'Accepted by the owner' },
  receiptWaiting: { id: 'controller.receipt.waiting', defaultMessage: 'Queued for the next turn' },
  receiptDispatching: { id: 'controller.receipt.dispatching', defaultMessage: 'The owner is delivering this command' },
  receiptDelivered: { id: 'controller.receipt.delivered', defaultMessage: 'Delivered' },
  receiptRejected: { id: 'controller.receipt.rejected', defaultMessage: 'Rejected by the owner' },
  receiptOutcomeUnknown: {
    id: 'controller.receipt.outcomeUnknown',
    defaultMessage: 'The owner cannot confirm the outcome. Check the session before trying another command.',
  },
  inputUnsupported: {
    id: 'controller.input.unsupported',
    defaultMessage: 'This request cannot be answered here. Open it on the owner Mac.',
  },
  inputChoose: { id: 'controller.input.choose', defaultMessage: 'Choose a value' },
  inputYes: { id: 'controller.input.yes', defaultMessage: 'Yes' },
  inputNo: { id: 'controller.input.no', defaultMessage: 'No' },
  inputAnswer: { id: 'controller.input.answer', defaultMessage: 'Your answer' },
})
