import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const splitStopMessages = defineMessages<{
  reason: { cause: string; mac: string }
  reasonUnnamed: { cause: string }
  headline: { reason: string }
  memory: { mac: string; available: string; total: string }
}>({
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

export const busyInMessages = defineMessages<{
  headline: { named: string; name: string; elapsed: string }
  backgroundHeadline: { name: string; work: string; elapsed: string }
}>({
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

export const turnWaitMessages = defineMessages<{ leaving: { rows: number; since: string }; room: NoValues }>({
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

export const chatServedByMessages = defineMessages<{ peerGone: { because: string; peer: string; time: string } }>({
  peerGone: {
    id: 'chatServedBy.peerGone',
    defaultMessage:
      '{because, select, quit {{peer}’s Vesk isn’t running} other {{peer} hasn’t answered since {time} — its Vesk may be closed, or it’s offline}}',
  },
})
