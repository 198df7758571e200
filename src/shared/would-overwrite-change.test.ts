import { expect, test } from 'vitest'
import { wouldFormOverwriteChange, wouldOverwriteChange } from './would-overwrite-change.ts'

test.each([
  ['asks before replacing a text that has changed in the meantime', 'Theirs', true],
  ['replaces an unchanged text without asking', 'Opened\nhere', false],
  ['replaces a text without asking if only its line breaks differ', 'Opened\r\nhere\r\n', false],
  ['saves a text without asking if the same text is already stored', 'Typed\n', false],
])('%s', (_title, stored, isAsked) => expect(wouldOverwriteChange(stored, 'Opened\nhere', 'Typed')).toBe(isAsked))

test.each([
  [
    'saves a form without asking if only another field has changed in the meantime',
    { cron: '0 9 * * *', days: ['tue'] },
    false,
  ],
  [
    'asks before overwriting a field of a form that has changed in the meantime',
    { cron: '0 8 * * *', days: ['mon'] },
    true,
  ],
  [
    'saves a form without asking if the field has already changed to the same value',
    { cron: '0 7 * * *', days: ['mon'] },
    false,
  ],
])('%s', (_title, stored, isAsked) =>
  expect(
    wouldFormOverwriteChange(stored, { cron: '0 9 * * *', days: ['mon'] }, { cron: '0 7 * * *', days: ['mon'] }),
  ).toBe(isAsked),
)
