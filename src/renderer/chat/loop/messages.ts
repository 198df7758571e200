import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const loopMarkerMessages = defineMessages<{
  title: { n: string; time: string }
  showPrompt: NoValues
  hidePrompt: NoValues
  copyPrompt: NoValues
  copied: NoValues
  yielded: { time: string; chat: string }
}>({
  title: { id: 'loops.marker.title', defaultMessage: 'Loop tick {n} · {time}' },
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
