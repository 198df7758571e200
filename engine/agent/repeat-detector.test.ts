import { expect, test } from 'vitest'
import { RepeatDetector } from './repeat-detector.ts'

const look = (repeats: RepeatDetector, said: string) =>
  repeats.checkResult({ name: 'shell', input: { command: 'tail build.log' } }, { rawOutput: said })

/** Returns after how many responses `checkIfStuck` is true, or undefined if it isn't after a thousand. */
function answersUntilEnough(tookMs: number, outputOf: (n: number) => string) {
  const repeats = new RepeatDetector()
  for (let n = 1; n <= 1000; n++) {
    look(repeats, outputOf(n))
    if (repeats.checkIfStuck(tookMs)) return n
  }
  return undefined
}

test.each([
  ['considers a model stuck if it gets the same error again and again', 10, () => 'Error', 22],
  ['considers a model stuck if it alternates between two errors', 10, (n: number) => `Error ${n % 2}`, 24],
  ['lets a model wait for a slow build', 10_000, () => 'Building …', undefined],
  ['lets a model watch a build that makes progress', 10, (n: number) => `Building ${Math.floor(n / 20)} %`, undefined],
])('%s', (_, tookMs, outputOf, answers) => {
  expect(answersUntilEnough(tookMs, outputOf)).toBe(answers)
})

test('tells the model when a result is the same for the third time, counting parallel calls as one', () => {
  const repeats = new RepeatDetector()
  for (const together of [2, 1])
    for (let n = 0; n < together; n++) {
      expect(look(repeats, 'Up')).toEqual({ rawOutput: 'Up' })
      if (n === together - 1) repeats.checkIfStuck(10)
    }
  const { content, marlo } = look(repeats, 'Up')
  expect(content).toMatchObject([{ text: 'Up' }, { text: expect.stringContaining('3 times') }])
  expect(marlo).toEqual({ repeat: 'same_output' })
})
