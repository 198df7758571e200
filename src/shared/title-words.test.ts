import { expect, it } from 'vitest'
import { snakeToTitle, titleCaseWords, toTitleWords } from './title-words.ts'

it.each([
  [titleCaseWords('my_tool-box'), 'My Tool Box'],
  [toTitleWords(' SOME  odd-TEXT'), 'Some Odd Text'],
  [snakeToTitle('HELLO_world'), 'Hello World'],
])('%s is %s', (text, expected) => expect(text).toBe(expected))
