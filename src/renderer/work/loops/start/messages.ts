import { defineMessages } from '../../../../i18n/define-messages.ts'

export const startLoopMessages = defineMessages({
  title: { id: 'loops.start.title', defaultMessage: 'Loop this chat' },
  titleEdit: { id: 'loops.start.titleEdit', defaultMessage: 'Edit loop' },
  close: { id: 'loops.start.close', defaultMessage: 'Close' },
  intro: {
    id: 'loops.start.intro',
    defaultMessage:
      'Vesk runs your goal again and again in this chat — each run is a tick. Every tick reads its state file, works, proves what it did, and says what comes next. You can steer, pause or stop it any time.',
  },
  templatesLoading: { id: 'loops.start.templatesLoading', defaultMessage: 'Reading the templates…' },
  templatesFailed: { id: 'loops.start.templatesFailed', defaultMessage: 'The templates could not be read: {error}' },
  retry: { id: 'loops.start.retry', defaultMessage: 'Try again' },
  costLine: {
    id: 'loops.start.costLine',
    defaultMessage:
      'Each tick is one turn on {served}. Your turns in this window always go first — a tick waits or pauses while you chat.',
  },
  costLineNoModel: {
    id: 'loops.start.costLineNoModel',
    defaultMessage:
      'Each tick is one turn in this chat. Your turns in this window always go first — a tick waits or pauses while you chat.',
  },
  swapLine: { id: 'loops.start.swapLine', defaultMessage: 'Each tick may load {node} and stop {way}.' },
  sleepLine: { id: 'loops.start.sleepLine', defaultMessage: 'Your Mac may sleep; ticks wait until it wakes.' },
  keepAwake: { id: 'loops.start.keepAwake', defaultMessage: 'Keep this Mac awake while Vesk is open' },
  keepAwakeHelp: {
    id: 'loops.start.keepAwakeHelp',
    defaultMessage: "This is the app's Prevent Sleep setting — it changes now, for every chat.",
  },
  keepAwakeFailed: { id: 'loops.start.keepAwakeFailed', defaultMessage: 'Keep awake is not working: {reason}' },
  cancel: { id: 'loops.start.cancel', defaultMessage: 'Cancel' },
  start: { id: 'loops.start.start', defaultMessage: 'Start loop' },
  save: { id: 'loops.start.save', defaultMessage: 'Save' },
  firstTickNow: { id: 'loops.start.firstTickNow', defaultMessage: 'The first tick runs now.' },
  startFrom: { id: 'loops.start.startFrom', defaultMessage: 'Start from' },
  'template.quality': { id: 'loops.start.template.quality', defaultMessage: 'Software quality loop' },
  'template.untilCheck': { id: 'loops.start.template.untilCheck', defaultMessage: 'Until a check passes' },
  'template.watch': { id: 'loops.start.template.watch', defaultMessage: 'Watch and act' },
  'template.blank': { id: 'loops.start.template.blank', defaultMessage: 'Blank' },
  'template.qualityDescription': {
    id: 'loops.start.template.qualityDescription',
    defaultMessage:
      "Discover what's broken, pick the one thing that matters most, fix it, prove it with a check. Repeat.",
  },
  'template.untilCheckDescription': {
    id: 'loops.start.template.untilCheckDescription',
    defaultMessage: 'Keep working until a command you name succeeds — tests, a build, a lint.',
  },
  'template.watchDescription': {
    id: 'loops.start.template.watchDescription',
    defaultMessage: 'Look at something on a schedule and act when it changes — a build, a deploy, a folder.',
  },
  'template.blankDescription': {
    id: 'loops.start.template.blankDescription',
    defaultMessage: 'Your goal, your steps.',
  },
  goal: { id: 'loops.start.goal', defaultMessage: 'Goal' },
  goalPlaceholder: {
    id: 'loops.start.goalPlaceholder',
    defaultMessage:
      'What should every tick move forward? e.g. Make every test in ui/desktop pass without changing the tests',
  },
  steps: { id: 'loops.start.steps', defaultMessage: 'What each tick does' },
  resetSteps: { id: 'loops.start.resetSteps', defaultMessage: 'Reset steps' },
  stepsBlankPlaceholder: {
    id: 'loops.start.stepsBlankPlaceholder',
    defaultMessage: 'No steps — every tick works from your goal alone. Write steps here if you want some.',
  },
  stepsPreview: { id: 'loops.start.stepsPreview', defaultMessage: 'What Vesk reads each tick' },
  goalFirstLineEmpty: { id: 'loops.start.goalFirstLineEmpty', defaultMessage: 'the first line of your goal' },
  slotTitle: { id: 'loops.start.slotTitle', defaultMessage: 'A fact of this loop: {name}' },
  stepsPreviewHelp: {
    id: 'loops.start.stepsPreviewHelp',
    defaultMessage:
      'The highlighted parts are facts of this loop, filled in again at every tick — change the check or the state file and the steps follow.',
  },
  check: { id: 'loops.start.check', defaultMessage: 'How Vesk proves it' },
  command: { id: 'loops.start.command', defaultMessage: 'Command' },
  checkPlaceholder: { id: 'loops.start.checkPlaceholder', defaultMessage: 'pnpm test' },
  checkHelp: {
    id: 'loops.start.checkHelp',
    defaultMessage: "Runs in {dir} after every tick. When it succeeds after Vesk says it's done, the loop ends.",
  },
  cadence: { id: 'loops.start.cadence', defaultMessage: 'When the next tick runs' },
  cadenceEvery: { id: 'loops.start.cadenceEvery', defaultMessage: 'Every' },
  cadenceSelfPaced: { id: 'loops.start.cadenceSelfPaced', defaultMessage: 'When Vesk decides' },
  cadenceBackToBack: { id: 'loops.start.cadenceBackToBack', defaultMessage: 'Right after each tick' },
  presets: { id: 'loops.start.presets', defaultMessage: 'How often' },
  presetCustom: { id: 'loops.start.presetCustom', defaultMessage: 'custom' },
  customHelp: { id: 'loops.start.customHelp', defaultMessage: 'custom: a number and s, m or h (90m, 2h)' },
  selfPacedHelp: {
    id: 'loops.start.selfPacedHelp',
    defaultMessage: "After each tick Vesk names when to come back and why — you'll see her reason.",
  },
  backToBackHelp: { id: 'loops.start.backToBackHelp', defaultMessage: 'The next tick starts as soon as one ends.' },
  stateFile: { id: 'loops.start.stateFile', defaultMessage: 'State file' },
  stateFileHelp: {
    id: 'loops.start.stateFileHelp',
    defaultMessage:
      'Vesk reads this first and rewrites it last, so the loop survives long chats and compaction. You can edit it too.',
  },
  stopWhen: { id: 'loops.start.stopWhen', defaultMessage: 'Stop when' },
  stopCheck: { id: 'loops.start.stopCheck', defaultMessage: 'the check succeeds after Vesk reports done' },
  stopDone: { id: 'loops.start.stopDone', defaultMessage: 'Vesk reports the goal is done' },
  stopYou: { id: 'loops.start.stopYou', defaultMessage: 'you stop it' },
  stopAfter: { id: 'loops.start.stopAfter', defaultMessage: 'after {field} ticks' },
  stopAfterHelp: {
    id: 'loops.start.stopAfterHelp',
    defaultMessage: 'Leave empty to run until the goal is met or you stop it.',
  },
  replaceTitle: { id: 'loops.start.replaceTitle', defaultMessage: 'Replace the loop?' },
  replaceBodyUnreadable: {
    id: 'loops.start.replaceBodyUnreadable',
    defaultMessage: 'The current loop could not be read — starting a new one replaces it.',
  },
  replaceBody: { id: 'loops.start.replaceBody', defaultMessage: 'The current loop ends after tick {n}.' },
  replaceBodyNoTick: {
    id: 'loops.start.replaceBodyNoTick',
    defaultMessage: 'The current loop ends before its first tick.',
  },
  replaceKeep: { id: 'loops.start.replaceKeep', defaultMessage: 'Keep it' },
  replace: { id: 'loops.start.replace', defaultMessage: 'Replace' },
  stopAfterInvalid: { id: 'loops.start.stopAfterInvalid', defaultMessage: 'Use a whole number of ticks, 1 or more.' },
  goalEmpty: { id: 'loops.start.goalEmpty', defaultMessage: 'Say what the loop should do.' },
  checkRequired: { id: 'loops.start.checkRequired', defaultMessage: 'This template needs a command to check.' },
  cadenceInvalid: { id: 'loops.start.cadenceInvalid', defaultMessage: 'Use a number and s, m or h — 90m, 2h' },
  stateFileOutside: { id: 'loops.start.stateFileOutside', defaultMessage: 'Keep the state file inside {dir}.' },
  stateFileEmpty: {
    id: 'loops.start.stateFileEmpty',
    defaultMessage: 'Name the state file — Vesk reads it first and rewrites it last.',
  },
  stopAfterZero: {
    id: 'loops.start.stopAfterZero',
    defaultMessage: 'Stop after needs at least one tick — leave it empty to run until the goal is met or you stop it.',
  },
  swarmBuild: {
    id: 'loops.start.swarmBuild',
    defaultMessage:
      'Loops run chat turns. This chat builds with the swarm, so every tick would start a full build. Use Voruv Ozod for recurring builds.',
  },
  slotUnknown: { id: 'loops.start.slotUnknown', defaultMessage: '{slot} is not a fact Vesk knows' },
  customEvery: { id: 'loops.start.customEvery', defaultMessage: 'Custom interval' },
  stopAfterField: { id: 'loops.start.stopAfterField', defaultMessage: 'Stop after this many ticks' },
})
