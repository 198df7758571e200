import { expect, it } from 'vitest'
import { nameToTitle, snakeToTitle, textToTitle } from './title-words.ts'

it.each([
  ['the name my_tool-box', nameToTitle('my_tool-box'), 'My Tool Box'],
  ['the text " SOME  odd-TEXT"', textToTitle(' SOME  odd-TEXT'), 'Some Odd Text'],
  ['the name HELLO_world', snakeToTitle('HELLO_world'), 'Hello World'],
])('shows %s as the title $2', (_what, text, expected) => expect(text).toBe(expected))
