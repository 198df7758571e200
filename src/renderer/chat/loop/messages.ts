import { defineMessages } from '../../../i18n/define-messages.ts'

export const loopMarkerMessages = defineMessages({
  title: { id: 'loops.marker.title', defaultMessage: 'Loop tick {n} · {time}' },
  titleCadence: { id: 'loops.marker.titleCadence', defaultMessage: 'Loop tick {n} · {time} · {cadence}' },
  showPrompt: { id: 'loops.marker.showPrompt', defaultMessage: 'Show prompt' },
  hidePrompt: { id: 'loops.marker.hidePrompt', defaultMessage: 'Hide prompt' },
  copyPrompt: { id: 'loops.marker.copyPrompt', defaultMessage: 'Copy prompt' },
  copied: { id: 'loops.marker.copied', defaultMessage: 'Copied' },
  yielded: {
    id: 'loops.marker.yielded',
    defaultMessage: 'Stopped at {time} for your message in "{chat}" — the loop continues after your turn.',
  },
})

export const loopMessageMessages = defineMessages({
  loopThis: { id: 'loops.message.loopThis', defaultMessage: 'Loop this' },
  loopThisTitle: { id: 'loops.message.loopThisTitle', defaultMessage: 'Run this message again and again as a loop' },
})

export const loopControlMessages = defineMessages({
  startDialogAbsent: {
    id: 'loops.control.startDialogAbsent',
    defaultMessage: 'The loop dialog is not in this build yet.',
  },
})

export const loopCadenceMessages = defineMessages({
  seconds: { id: 'loops.cadence.seconds', defaultMessage: 'every {n} s' },
  minutes: { id: 'loops.cadence.minutes', defaultMessage: 'every {n} min' },
  hours: { id: 'loops.cadence.hours', defaultMessage: 'every {n} h' },
  asTyped: { id: 'loops.cadence.asTyped', defaultMessage: 'every {every}' },
  selfPaced: { id: 'loops.cadence.selfPaced', defaultMessage: 'Vesk decides when' },
  backToBack: { id: 'loops.cadence.backToBack', defaultMessage: 'back to back' },
})

export const loopOriginMessages = defineMessages({
  afterYourTurn: { id: 'loops.origin.afterYourTurn', defaultMessage: 'after your turn' },
  afterYourAnswer: { id: 'loops.origin.afterYourAnswer', defaultMessage: 'after your answer' },
  onWake: { id: 'loops.origin.onWake', defaultMessage: 'after your Mac woke' },
  resume: { id: 'loops.origin.resume', defaultMessage: 'after you resumed' },
  now: { id: 'loops.origin.now', defaultMessage: 'run by you' },
  first: { id: 'loops.origin.first', defaultMessage: 'started by you' },
})
