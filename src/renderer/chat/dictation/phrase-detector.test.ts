import { expect, it } from 'vitest'
import { createPhraseDetector, SAMPLE_RATE_HZ } from './phrase-detector.ts'

const BUFFER_MS = 10

/**
 * Simulates a recording, and returns the lengths of the phrases that are detected in it. Positive `stretches` are
 * speech, negative ones are room noise. All lengths are in milliseconds.
 */
function phrasesIn(stretches: number[], isStopped = false): number[] {
  const lengths: number[] = []
  const detector = createPhraseDetector(({ length }) => lengths.push((length * 1000) / SAMPLE_RATE_HZ))
  for (const ms of stretches)
    for (let heard = 0; heard < Math.abs(ms); heard += BUFFER_MS)
      detector.addSamples(new Float32Array((SAMPLE_RATE_HZ * BUFFER_MS) / 1000).fill(ms > 0 ? -0.02 : 0.01))
  if (isStopped) detector.endPhrase()
  return lengths
}

it.each([
  ['leaves out the silence before speech', [-2000, 500, -2000], [1310]],
  ['continues a phrase during 800 ms of silence', [500, -800], []],
  ['keeps speech with a short pause in one phrase', [300, -700, 300, -900], [2110]],
  ['splits speech with a long pause into two phrases', [300, -900, 400, -900], [1110, 1210]],
  ['drops a short click, and keeps it out of the next phrase', [190, -900, 200, -900], [1010]],
])('%s', (_case, stretches, lengths) => expect(phrasesIn(stretches)).toEqual(lengths))

it('sends the current phrase when the recording stops, unless the phrase is silent', () => {
  expect(phrasesIn([-100, 400, -100], true)).toEqual([500])
  expect(phrasesIn([-1000], true)).toEqual([])
})
