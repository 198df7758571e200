import { defineMessages } from '../../../i18n/define-messages.ts'

export const interruptGuardMessages = defineMessages({
  title: { id: 'cutGuard.title', defaultMessage: 'Cut the answer being written?' },
  titleMany: { id: 'cutGuard.titleMany', defaultMessage: 'Cut {count} requests in flight?' },
  titleBackground: { id: 'cutGuard.titleBackground', defaultMessage: 'Cut Vesk’s background work?' },
  one: { id: 'cutGuard.one', defaultMessage: '{action} cuts the answer being written in “{name}” — {figures}.' },
  oneUnnamed: { id: 'cutGuard.oneUnnamed', defaultMessage: '{action} cuts a request Vesk could not name — {figures}.' },
  many: {
    id: 'cutGuard.many',
    defaultMessage: '{action} cuts {count} requests in flight ({names}) — the longest {figures}.',
  },
  manyUnnamed: {
    id: 'cutGuard.manyUnnamed',
    defaultMessage: '{action} cuts {count} requests in flight — the longest {figures}.',
  },
  oneBackground: {
    id: 'cutGuard.oneBackground',
    defaultMessage: '{action} cuts Vesk’s background work for “{name}”: {work} — {figures}.',
  },
  written: { id: 'cutGuard.written', defaultMessage: '{elapsed} in, {tokens} tokens written' },
  writtenNoClock: { id: 'cutGuard.writtenNoClock', defaultMessage: '{tokens} tokens written' },
  reading: { id: 'cutGuard.reading', defaultMessage: '{elapsed} in, still reading its {tokens}-token prompt' },
  readingNoFigure: { id: 'cutGuard.readingNoFigure', defaultMessage: 'still reading its prompt' },
  keep: { id: 'cutGuard.keep', defaultMessage: 'Keep it writing' },
  keepBackground: { id: 'cutGuard.keepBackground', defaultMessage: 'Let it finish' },
})
