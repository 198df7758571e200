import { defineMessages } from '../../../../i18n/define-messages.ts'

export const resourcesMessages = defineMessages({
  title: { id: 'resources.title', defaultMessage: 'How work uses your Macs' },
  intro: {
    id: 'resources.intro',
    defaultMessage:
      'These settings decide where heavy jobs start and when they wait. Vesk and node-run both read them from {path}.',
  },
  reading: { id: 'resources.reading', defaultMessage: 'Reading how work uses your Macs…' },
  readFailed: { id: 'resources.readFailed', defaultMessage: 'The resource settings could not be read: {reason}' },
  retry: { id: 'resources.retry', defaultMessage: 'Read again' },
  saveFailed: { id: 'resources.saveFailed', defaultMessage: 'Not saved: {reason}' },
  sourceFile: { id: 'resources.sourceFile', defaultMessage: 'set in your settings file' },
  sourceFleet: { id: 'resources.sourceFleet', defaultMessage: 'set for all your Macs' },
  sourceDefault: { id: 'resources.sourceDefault', defaultMessage: 'default' },
  problem: {
    id: 'resources.problem',
    defaultMessage: 'Your file has a value that is not valid, so the default is used: {reason}',
  },
  problemRead: {
    id: 'resources.problemRead',
    defaultMessage: 'Your file has a value the card would not write ({reason}); Vesk reads it as shown.',
  },
  useDefault: { id: 'resources.useDefault', defaultMessage: 'Use default' },
  strategy: { id: 'resources.strategy', defaultMessage: 'Where work goes' },
  strategyLocalFirst: { id: 'resources.strategy.localFirst', defaultMessage: 'Main Mac first' },
  strategyPrefer: { id: 'resources.strategy.prefer', defaultMessage: 'Most room' },
  strategySelfish: { id: 'resources.strategy.selfish', defaultMessage: 'Other Macs first' },
  strategyHintLocalFirst: {
    id: 'resources.strategyHint.localFirst',
    defaultMessage:
      'Keep work on my main Mac while it fits, then use the others. Vesk keeps jobs on your main Mac as long as macOS says there is room. Only a job that does not fit goes elsewhere, and it says why.',
  },
  strategyHintPrefer: {
    id: 'resources.strategyHint.prefer',
    defaultMessage:
      'Spread by most room: each job goes to the Mac with the most free room at that moment, your main Mac included.',
  },
  strategyHintSelfish: {
    id: 'resources.strategyHint.selfish',
    defaultMessage:
      'Jobs go to your other Macs first, so your main Mac stays free for you. It is used only when no other Mac has room.',
  },
  strategyNodeRunDefault: {
    id: 'resources.strategyNodeRunDefault',
    defaultMessage:
      'Until a choice is saved here, node-run spreads its own jobs by most room; Vesk keeps them on the main Mac first.',
  },
  strategyLever: {
    id: 'resources.strategyLever',
    defaultMessage:
      'The Supervisor’s own setting place_strategy is set to {value}, so Supervisor jobs follow that instead of this choice.',
  },
  linkSetting: {
    id: 'resources.linkSetting',
    defaultMessage: 'Link jobs on this Mac still follow an older setting ({value}). Choosing here replaces it.',
  },
  memRoom: { id: 'resources.memRoom', defaultMessage: 'What counts as room' },
  memRoomKernel: { id: 'resources.memRoom.kernel', defaultMessage: 'As macOS reports it' },
  memRoomCompression: { id: 'resources.memRoom.compression', defaultMessage: 'Older compression rule' },
  memRoomHint: {
    id: 'resources.memRoom.hint',
    defaultMessage:
      'Room is the memory macOS says is available (free memory, file cache, and memory it can take back from idle apps), minus what the memory compressor already holds, minus a safety margin. Open apps are never a reason to wait.',
  },
  margin: { id: 'resources.margin', defaultMessage: 'Safety margin (GB)' },
  marginHint: {
    id: 'resources.margin.hint',
    defaultMessage: 'Memory always left for macOS and for the person at the keyboard.',
  },
  killFree: { id: 'resources.killFree', defaultMessage: 'Stop line (% of memory free)' },
  killFreeHint: {
    id: 'resources.killFree.hint',
    defaultMessage:
      'If free memory drops below this share, the job that grew is stopped. A new job only starts when it keeps at least one point more free than this.',
  },
  wiredKeep: { id: 'resources.wiredKeep', defaultMessage: 'Kept free of GPU jobs (GB)' },
  wiredKeepHint: {
    id: 'resources.wiredKeep.hint',
    defaultMessage:
      'Model and GPU jobs lock memory that macOS cannot move to disk. This much is always left unlocked, so the screen and your apps keep working.',
  },
  swapPages: { id: 'resources.swapPages', defaultMessage: 'Swap growth that makes jobs wait (pages)' },
  swapPagesHint: {
    id: 'resources.swapPages.hint',
    defaultMessage:
      'Swap is memory macOS writes to disk when it runs short. If more than this many pages (16 KB each) go to disk within the window below, new jobs wait.',
  },
  swapWindow: { id: 'resources.swapWindow', defaultMessage: 'Swap window (seconds)' },
  swapWindowHint: { id: 'resources.swapWindow.hint', defaultMessage: 'How far back the swap growth is counted.' },
  hold: { id: 'resources.hold', defaultMessage: 'Hold room for a job that just started' },
  holdSeconds: { id: 'resources.hold.seconds', defaultMessage: 'for (seconds)' },
  holdHintOn: {
    id: 'resources.hold.hintOn',
    defaultMessage:
      'A job that just started has not grown to its full size yet. While this is on, its size is counted against the room for the seconds set here, so two jobs started from one reading cannot both squeeze in.',
  },
  holdHintOff: {
    id: 'resources.hold.hintOff',
    defaultMessage:
      "A job that just started has not grown to its full size yet. While this is off, only the room macOS reports counts. Turn it on to count the new job's size against the room for a number of seconds, so two jobs started from one reading cannot both squeeze in.",
  },
  maxHeavy: { id: 'resources.maxHeavy', defaultMessage: 'Heavy jobs at once' },
  maxHeavyHint: {
    id: 'resources.maxHeavy.hint',
    defaultMessage:
      'How many heavy jobs this Mac runs side by side. The default is one for every four processor cores, and at least two: {count} on this Mac.',
  },
  dayMaxHeavy: { id: 'resources.dayMaxHeavy', defaultMessage: 'Heavy jobs at once by day' },
  nightMaxHeavy: { id: 'resources.nightMaxHeavy', defaultMessage: 'Heavy jobs at once at night' },
  nightHours: { id: 'resources.nightHours', defaultMessage: 'Night hours' },
  dayNightHint: {
    id: 'resources.dayNight.hint',
    defaultMessage:
      'For a Mac people work on during the day: fewer heavy jobs by day, more at night. A job still running when the day starts is never stopped. Left unset, both follow Heavy jobs at once.',
  },
  dayNightLink: {
    id: 'resources.dayNight.link',
    defaultMessage:
      'node-run follows these day and night limits. Jobs Vesk sends over Link use Heavy jobs at once for now.',
  },
  phaseNow: {
    id: 'resources.phaseNow',
    defaultMessage: '{phase, select, night {It is night on this Mac now.} other {It is day on this Mac now.}}',
  },
  maxLoad: { id: 'resources.maxLoad', defaultMessage: 'Processor load backstop (per core)' },
  maxLoadHint: {
    id: 'resources.maxLoad.hint',
    defaultMessage:
      'A heavy job waits while the processor load per core over the last minute is at or above this. Memory is the real limit; this only catches a Mac that is already overloaded.',
  },
  defaultNeed: { id: 'resources.defaultNeed', defaultMessage: 'Size of a job that names none (GB)' },
  defaultNeedHint: {
    id: 'resources.defaultNeed.hint',
    defaultMessage: 'A job that does not say how much memory it needs is counted at this size.',
  },
  learnSize: { id: 'resources.learnSize', defaultMessage: 'Learn each job kind’s size from its real peak' },
  learnSizeHint: {
    id: 'resources.learnSize.hint',
    defaultMessage:
      'Vesk measures the most memory a job really used and sizes the next job of the same kind by it. A kind that was never measured uses the size above.',
  },
  groupWhere: { id: 'resources.group.where', defaultMessage: 'Where jobs go' },
  groupRoom: { id: 'resources.group.room', defaultMessage: 'Memory room' },
  groupSwap: { id: 'resources.group.swap', defaultMessage: 'Swap' },
  groupSlots: { id: 'resources.group.slots', defaultMessage: 'Jobs at once, by day and night' },
  groupSizes: { id: 'resources.group.sizes', defaultMessage: 'Job sizes' },
  macsTitle: { id: 'resources.macsTitle', defaultMessage: 'Where a job would go now' },
  needPicker: { id: 'resources.needPicker', defaultMessage: 'Job size' },
  effectPicker: { id: 'resources.effectPicker', defaultMessage: 'Kind of job' },
  effectParallel: { id: 'resources.effect.parallel', defaultMessage: 'Can run beside others' },
  effectLocking: { id: 'resources.effect.locking', defaultMessage: 'Needs a Mac to itself' },
  needOption: { id: 'resources.needOption', defaultMessage: '{gb} GB' },
  macsFailed: { id: 'resources.macsFailed', defaultMessage: 'The Macs could not be read: {reason}' },
  mainBadge: { id: 'resources.mainBadge', defaultMessage: 'main Mac' },
  macHere: { id: 'resources.mac.here', defaultMessage: 'A job of {gb} GB would go here: {reason}' },
  macFitsBelow: {
    id: 'resources.mac.fitsBelow',
    defaultMessage: 'A job of {gb} GB would also fit here, but this Mac ranks below the one above it: {reason}',
  },
  macNo: { id: 'resources.mac.no', defaultMessage: 'A job of {gb} GB would not go here: {reason}' },
  macExcluded: { id: 'resources.mac.excluded', defaultMessage: 'Vesk is set never to place jobs on this Mac.' },
  sizesTitle: { id: 'resources.sizesTitle', defaultMessage: 'Learned job sizes' },
  sizesEmpty: {
    id: 'resources.sizesEmpty',
    defaultMessage: 'No job kind has been measured yet. Each kind gets its size from its first run.',
  },
  sizesUnused: {
    id: 'resources.sizesUnused',
    defaultMessage:
      'Learning is off on this Mac (learn_size in node-limits.json), so jobs are sized by their contract or the default. These sizes are kept and used again when it is back on.',
  },
  sizesFailed: { id: 'resources.sizesFailed', defaultMessage: 'The learned sizes could not be read: {reason}' },
  sizeLine: {
    id: 'resources.sizeLine',
    defaultMessage: '{kind}: learned {gb} GB from {runs, plural, one {# run} other {# runs}} (peak on {host})',
  },
  badSlots: { id: 'resources.badSlots', defaultMessage: 'Enter a whole number from 1 to 256, or full.' },
  badNumber: { id: 'resources.badNumber', defaultMessage: 'Enter a number from {min} to {max}.' },
  badWhole: { id: 'resources.badWhole', defaultMessage: 'Enter a whole number from {min} to {max}.' },
  badHours: { id: 'resources.badHours', defaultMessage: 'Write the hours like 23:00-07:00.' },
  yourMainMac: { id: 'resources.yourMainMac', defaultMessage: 'your main Mac' },
  sentenceLocalFirst: {
    id: 'resources.sentence.localFirst',
    defaultMessage: 'Jobs stay on {main} while they fit, then go to the Mac with the most room.',
  },
  sentencePrefer: { id: 'resources.sentence.prefer', defaultMessage: 'Each job goes to the Mac with the most room.' },
  sentenceSelfish: {
    id: 'resources.sentence.selfish',
    defaultMessage: 'Jobs go to the other Macs first and to {main} last.',
  },
  sentenceRoom: {
    id: 'resources.sentence.room',
    defaultMessage:
      'A job fits when its size is within the room macOS reports less a margin of {margin} GB, and this Mac runs up to {slots, plural, one {# heavy job} other {# heavy jobs}} at once.',
  },
  sentenceRoomFull: {
    id: 'resources.sentence.roomFull',
    defaultMessage:
      'A job fits when its size is within the room macOS reports less a margin of {margin} GB, and this Mac runs as many heavy jobs as fit.',
  },
  sentenceDayNight: {
    id: 'resources.sentence.dayNight',
    defaultMessage: 'By day it runs up to {day}, and at night ({hours}) up to {night}.',
  },
  sentenceDayOnly: {
    id: 'resources.sentence.dayOnly',
    defaultMessage: 'Outside the night hours ({hours}) it runs up to {day}.',
  },
  sentenceNightOnly: {
    id: 'resources.sentence.nightOnly',
    defaultMessage: 'At night ({hours}) it runs up to {night}.',
  },
  sentenceStops: {
    id: 'resources.sentence.stops',
    defaultMessage:
      'New jobs wait while memory pressure is high or swap grows by more than {pages} pages in {window} seconds.',
  },
  sentenceHoldOn: {
    id: 'resources.sentence.holdOn',
    defaultMessage: 'A job that just started keeps its room for {seconds} seconds.',
  },
  sentenceHoldOff: {
    id: 'resources.sentence.holdOff',
    defaultMessage: 'A job that just started keeps no room, so two jobs started together can both be let in.',
  },
  macRoom: { id: 'resources.mac.room', defaultMessage: 'room {gb} GB' },
  macRoomUnknown: { id: 'resources.mac.roomUnknown', defaultMessage: 'room unknown' },
  macPressure: {
    id: 'resources.mac.pressure',
    defaultMessage:
      '{level, select, 1 {memory pressure normal} 2 {memory pressure high} 4 {memory pressure critical} other {memory pressure unknown}}',
  },
  macSwapFlat: { id: 'resources.mac.swapFlat', defaultMessage: 'swap steady' },
  macSwapGrow: { id: 'resources.mac.swapGrow', defaultMessage: 'swap +{pages} pages' },
  macSwapUnknown: { id: 'resources.mac.swapUnknown', defaultMessage: 'swap unknown' },
  macSlots: { id: 'resources.mac.slots', defaultMessage: '{used} of {max} heavy jobs running' },
  macPhase: { id: 'resources.mac.phase', defaultMessage: '{phase, select, night {night limit} other {day limit}}' },
  macHold: { id: 'resources.mac.hold', defaultMessage: 'on hold: {reason}' },
  macLock: { id: 'resources.mac.lock', defaultMessage: 'held by {job} ({kind})' },
  macUnreadable: { id: 'resources.mac.unreadable', defaultMessage: 'reports no load' },
})
