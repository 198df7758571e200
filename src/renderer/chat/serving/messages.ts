import { defineMessages } from '../../../i18n/define-messages.ts'

export const splitStopMessages = defineMessages({
  reason: {
    id: 'splitStop.reason',
    defaultMessage:
      '{cause, select, memory {{mac} ran out of memory} frozen {{mac} stopped responding} other {{mac}’s part of the model stopped}}',
  },
  reasonUnnamed: {
    id: 'splitStop.reasonUnnamed',
    defaultMessage:
      '{cause, select, memory {one of your Macs ran out of memory} frozen {the Macs stopped making progress} other {one part of the model stopped}}',
  },
  headline: { id: 'splitStop.headline', defaultMessage: 'The split across your Macs stopped — {reason}' },
  memory: { id: 'splitStop.memory', defaultMessage: '{mac} had {available} GB of {total} GB free when it stopped.' },
})

export const busyInMessages = defineMessages({
  headline: {
    id: 'busyIn.headline',
    defaultMessage:
      '{named, select, yes {Busy in ‘{name}’} other {Busy in another chat}}{elapsed, select, none {} other { · {elapsed}}}',
  },
  backgroundHeadline: {
    id: 'busyIn.backgroundHeadline',
    defaultMessage: 'Busy for ‘{name}’: {work}{elapsed, select, none {} other { · {elapsed}}}',
  },
})

export const turnWaitMessages = defineMessages({
  leaving: {
    id: 'turnWait.leaving',
    defaultMessage:
      'Queued behind {rows, plural, one {# stopped request} other {# stopped requests}} still leaving the engine{since, select, none {} other { · stopped {since} ago}}',
  },
  room: {
    id: 'turnWait.room',
    defaultMessage: 'Queued until the running requests finish — no memory room to join them',
  },
})

export const chatServedByMessages = defineMessages({
  thisMac: { id: 'chatServedBy.thisMac', defaultMessage: 'This Mac' },
  peerGone: {
    id: 'chatServedBy.peerGone',
    defaultMessage:
      '{because, select, quit {{peer}’s Vesk isn’t running} other {{peer} hasn’t answered since {time} — its Vesk may be closed, or it’s offline}}',
  },
})

export const sendLineMessages = defineMessages({
  sendGoesTo: {
    id: 'busyIn.sendGoesTo',
    defaultMessage: 'A message sent now goes to {node} — it does not wait for that answer.',
  },
  sendGoesToNext: {
    id: 'busyIn.sendGoesToNext',
    defaultMessage:
      'A message sent now goes to {node} — {passed} is not loaded, so nothing that answer runs on is stopped.',
  },
  sendLoadsAfter: {
    id: 'busyIn.sendLoadsAfter',
    defaultMessage: 'A message sent now waits for that answer to finish, then loads {node}.',
  },
  sendWaitsForChat: {
    id: 'busyIn.sendWaitsForChat',
    defaultMessage: 'A message sent now waits until that chat is closed or moved to another node, then loads {node}.',
  },
  sendYields: {
    id: 'busyIn.sendYields',
    defaultMessage: 'A message sent now goes first: Vesk sets this check aside and runs it again after.',
  },
  sendWaits: { id: 'busyIn.sendWaits', defaultMessage: 'A message sent now waits until the engine has room for it.' },
  sendShares: {
    id: 'busyIn.sendShares',
    defaultMessage:
      'A message sent now shares the engine with that answer — it runs slower, or waits if there is no room.',
  },
})
