import { expect, test } from 'vitest'
import { parsePartialJson } from './parse-partial-json.ts'

const jobs = { jobs: [{ id: 'a, "b"', on: [1] }, { id: 'c' }], next: 2 }
const text = JSON.stringify(jobs, null, 1)
const upTo = (mark: string) => text.slice(0, text.indexOf(mark) + mark.length)

test.each([
  [
    'reads the complete items of a JSON text that is cut off inside an item',
    upTo('"c'),
    { jobs: jobs.jobs.slice(0, 1) },
  ],
  ['reads all items of a JSON text that is cut off after the last one', upTo('"c"\n  }'), { jobs: jobs.jobs }],
  [
    'reads all items of a JSON text that ends in null characters',
    `${upTo('"c"\n  }')}${'\0'.repeat(99)}`,
    { jobs: jobs.jobs },
  ],
  ['reads the items before an error in a JSON text', text.replace('],\n "next"', ']\n "next"'), { jobs: jobs.jobs }],
  ['reads the complete items of a list that is cut off', '[{"a":1},{"a":2},{"a"', [{ a: 1 }, { a: 2 }]],
  [
    'reads the complete fields before a nested object that is cut off',
    '{"theme":"dark","engine":{"url":"x","secret":"',
    { theme: 'dark' },
  ],
  ['returns nothing for a JSON text without a complete item', '{"jobs":[{"id":"a', undefined],
  ['returns nothing for an empty text', '', undefined],
])('%s', (_name, broken, whole) => expect(parsePartialJson(broken)).toEqual(whole))
