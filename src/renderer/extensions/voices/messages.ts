import { defineMessages } from '../../../i18n/define-messages.ts'

export const voicesViewMessages = defineMessages({
  noSpeaker: { id: 'voicesView.noSpeaker', defaultMessage: 'No speaker' },
  failed: { id: 'voicesView.failed', defaultMessage: 'Failed' },
  seed: { id: 'voicesView.seed', defaultMessage: 'seed {seed}' },
  beat: { id: 'voicesView.beat', defaultMessage: '{episode} · beat {beat}' },
  savedTo: { id: 'voicesView.savedTo', defaultMessage: 'Saved to {path}' },
  placedOn: { id: 'voicesView.placedOn', defaultMessage: 'on {host}' },
  openSession: { id: 'voicesView.openSession', defaultMessage: 'Open session' },
  reveal: { id: 'voicesView.reveal', defaultMessage: 'Reveal in Finder' },
  copyPath: { id: 'voicesView.copyPath', defaultMessage: 'Copy path' },
  copied: { id: 'voicesView.copied', defaultMessage: 'Path copied' },
  delete: { id: 'voicesView.delete', defaultMessage: 'Delete' },
  title: { id: 'voicesView.title', defaultMessage: 'Voices' },
  subtitle: {
    id: 'voicesView.subtitle',
    defaultMessage:
      'Voice takes Vesk made with its voice tools, newest first, with the judge’s gates and pick. No model in the app can hear them: play them yourself.',
  },
  count: { id: 'voicesView.count', defaultMessage: '{count, plural, one {# take} other {# takes}}' },
  refresh: { id: 'voicesView.refresh', defaultMessage: 'Refresh' },
  loading: { id: 'voicesView.loading', defaultMessage: 'Reading the voice library…' },
  loadFailed: { id: 'voicesView.loadFailed', defaultMessage: 'Could not load takes: {error}' },
  tryAgain: { id: 'voicesView.tryAgain', defaultMessage: 'Try again' },
  emptyTitle: { id: 'voicesView.emptyTitle', defaultMessage: 'No voice takes yet' },
  emptyBody: {
    id: 'voicesView.emptyBody',
    defaultMessage:
      'Switch on Voice Takes on the MCPs page, then ask Vesk to voice a line in a chat. Every take lands here.',
  },
  deleteTitle: { id: 'voicesView.deleteTitle', defaultMessage: 'Delete this take?' },
  deleteMessageKeepsCopy: {
    id: 'voicesView.deleteMessageKeepsCopy',
    defaultMessage:
      'The library copy {file} is removed from disk and the take is marked deleted in the library. The copy saved to {savedTo} stays where it is. There is no undo.',
  },
  deleteMessage: {
    id: 'voicesView.deleteMessage',
    defaultMessage:
      'The library copy {file} is removed from disk and the take is marked deleted in the library. There is no undo.',
  },
  keep: { id: 'voicesView.keep', defaultMessage: 'Keep it' },
  deleteFailed: { id: 'voicesView.deleteFailed', defaultMessage: 'The take could not be deleted' },
})

export const voiceTakesInlineMessages = defineMessages({
  working: { id: 'voiceTakesInline.working', defaultMessage: 'Voicing through the runner…' },
  take: { id: 'voiceTakesInline.take', defaultMessage: 'Take {id}' },
  seed: { id: 'voiceTakesInline.seed', defaultMessage: 'seed {seed}' },
  cannotHear: {
    id: 'voiceTakesInline.cannotHear',
    defaultMessage:
      'Vesk cannot hear these takes. The pick is the judge’s rule, not a model’s ear: listen before you trust it.',
  },
})

export const takeJudgeMessages = defineMessages({
  picked: { id: 'takeJudge.picked', defaultMessage: "Judge's pick" },
  pickedByTts: { id: 'takeJudge.pickedByTts', defaultMessage: 'Picked by tts' },
  accepted: { id: 'takeJudge.accepted', defaultMessage: 'Accepted' },
  refused: { id: 'takeJudge.refused', defaultMessage: 'Refused: {defect}' },
  askOwner: { id: 'takeJudge.askOwner', defaultMessage: 'Owner decides' },
  earScore: { id: 'takeJudge.earScore', defaultMessage: 'Ear score {score}' },
  pAcceptable: { id: 'takeJudge.pAcceptable', defaultMessage: 'Acceptable {percent}' },
  noEarScore: { id: 'takeJudge.noEarScore', defaultMessage: 'No ear score' },
  gateWer: { id: 'takeJudge.gateWer', defaultMessage: 'WER' },
  gateCut: { id: 'takeJudge.gateCut', defaultMessage: 'Cut' },
  gateFalseStart: { id: 'takeJudge.gateFalseStart', defaultMessage: 'False start' },
  gateClip: { id: 'takeJudge.gateClip', defaultMessage: 'Clipping' },
  gateSpeakerRatio: { id: 'takeJudge.gateSpeakerRatio', defaultMessage: 'Speaker ratio' },
  gatePassed: { id: 'takeJudge.gatePassed', defaultMessage: '{gate} passed' },
  gateFailed: { id: 'takeJudge.gateFailed', defaultMessage: '{gate} failed' },
  rejudged: { id: 'takeJudge.rejudged', defaultMessage: 'Re-judged' },
})

export const voicePlayerMessages = defineMessages({
  play: { id: 'voicePlayer.play', defaultMessage: 'Play' },
  pause: { id: 'voicePlayer.pause', defaultMessage: 'Pause' },
  seek: { id: 'voicePlayer.seek', defaultMessage: 'Position in the take' },
  unavailable: {
    id: 'voicePlayer.unavailable',
    defaultMessage: 'This take cannot be played: the file is gone or outside the voice library.',
  },
})

export const recipeLockLineMessages = defineMessages({
  checked: { id: 'recipeLockLine.checked', defaultMessage: 'Recipe lock: checked {fingerprint} ({source})' },
  notChecked: { id: 'recipeLockLine.notChecked', defaultMessage: 'Recipe lock: not checked ({reason})' },
  noReason: { id: 'recipeLockLine.noReason', defaultMessage: 'the runner gave no reason' },
})
