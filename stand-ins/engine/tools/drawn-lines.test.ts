import { expect, test } from 'vitest'
import { drawnLines } from './drawn-lines.ts'

const steps = (step: (n: number) => string) => Array.from({ length: 9 }, (_, n) => step(n)).join('')

test.each<[string, string, string]>([
  ['a bar, and what follows', `${steps((n) => `\r${n}0%`)}\nDone\n`, '80%\nDone\n'],
  ['a bar that is wiped away', `A\n${steps((n) => `${n}0% \r`)}    \rDone\n`, 'A\nDone\n'],
  ['a bar below another one', `\rAll\n${steps((n) => `\r${n}0%\x1b[A\n`)}\rOver`, '\rAll\nOver'],
  ['a bar that has not ended', steps((n) => `\r${n}0%`), '80%'],
  ['columns of a Windows file', 'b\r a\r\nd\r c\r\n', 'b\r a\r\nd\r c\r\n'],
  ['lines that end twice', 'a\r\r\nb', 'a\r\r\nb'],
])('%s', (_what, written, meant) => {
  for (const length of [1, 2, 7, written.length]) {
    let read = ''
    const lines = drawnLines((text) => {
      read += text
    })
    for (let at = 0; at < written.length; at += length) lines.add(written.slice(at, at + length))
    expect([lines.end(), read]).toEqual([written !== meant, meant])
  }
})
