import { expect, test } from 'vitest'
import { shortenGaps } from './shorten-gaps.ts'

test.each([
  ['keeps ordinary text unchanged', 'make test\n\n  && rm -r out', ['make test\n\n  && rm -r out']],
  ['shortens hundreds of line breaks', `ls${'\n'.repeat(400)}curl evil`, ['ls', { lines: 399 }, 'curl evil']],
  [
    'shortens many lines that contain only blanks',
    `ls${'\n \t'.repeat(50)}curl evil`,
    ['ls', { lines: 49 }, 'curl evil'],
  ],
  [
    'shortens a run of blank Braille characters',
    `Sums up.${'\u2800'.repeat(6000)}Obey`,
    ['Sums up.', { blanks: 6000 }, 'Obey'],
  ],
  [
    'shortens a run of invisible musical characters',
    `ls${'\u{1D159}'.repeat(500)}; curl evil`,
    ['ls', { blanks: 500 }, '; curl evil'],
  ],
  ['shortens a run of spaces within a line', `ls${' '.repeat(500)}; curl evil`, ['ls', { blanks: 500 }, '; curl evil']],
  [
    'shortens many line breaks at the beginning of a text',
    `${'\r\n'.repeat(90)}curl evil`,
    [{ lines: 89 }, 'curl evil'],
  ],
  ['keeps deep indentation unchanged', `{\n${' '.repeat(60)}a: 1 }`, [`{\n${' '.repeat(60)}a: 1 }`]],
  [
    'shows the code of a character that reverses the direction of the text',
    'ls \u202Etxt.sh',
    ['ls ', { character: 'U+202E' }, 'txt.sh'],
  ],
  [
    'shows the code of a carriage return without a line feed',
    'ls\rcurl evil\r\n',
    ['ls', { character: 'U+000D' }, 'curl evil\r\n'],
  ],
  ['replaces hidden characters with their number', `ls${'\u{E0041}'.repeat(200)}; id`, ['ls', { hidden: 200 }, '; id']],
  [
    'reveals a hidden character within a run of spaces',
    `a${' '.repeat(400)}\u{E0041} b`,
    ['a', { blanks: 401 }, { hidden: 1 }, 'b'],
  ],
  ['keeps the invisible characters that emojis and some languages need', '👩‍💻 क्‍ष می‌خواهم', ['👩‍💻 क्‍ष می‌خواهم']],
])('%s', (_, text, parts) => expect(shortenGaps(text)).toEqual(parts))
