import { expect, test } from 'vitest'
import { buildDialogHtml, parseChosenButton, resolveButtonIds } from './dialog-page.ts'

const request = { tone: 'error' as const, title: 'T', message: 'M', buttons: ['Retry', 'Wait', 'Quit'] }
const target = (path: string) => /'(https:[^']+)'/.exec(buildDialogHtml(request))![1] + path

test('accepts only the addresses of the buttons as an answer to a dialog', () => {
  expect(parseChosenButton(target('0'), request.buttons)).toBe(0)
  expect(parseChosenButton(target('2'), request.buttons)).toBe(2)
  const others = [
    target('3'),
    target('1?a'),
    target('1?'),
    target('1#a'),
    target('1#'),
    target('-1'),
    target('1/'),
    target(''),
  ]
  for (const other of [...others, 'https://vesk.example/choice/1', 'data:text/html,1', 'nothing'])
    expect(parseChosenButton(other, request.buttons), other).toBeNull()
})

test.each([
  [
    'confirms with the first button of a dialog and cancels with the last one by default',
    {},
    { defaultId: 0, cancelId: 2 },
  ],
  [
    'confirms and cancels with the buttons that were chosen for the dialog',
    { defaultId: 1, cancelId: 0 },
    { defaultId: 1, cancelId: 0 },
  ],
  [
    'confirms and cancels with the default buttons if the chosen ones don’t exist',
    { defaultId: 3, cancelId: -1 },
    { defaultId: 0, cancelId: 2 },
  ],
  [
    'confirms and cancels with the default buttons if the chosen numbers are invalid',
    { defaultId: 0.5, cancelId: Number.NaN },
    { defaultId: 0, cancelId: 2 },
  ],
  ['accepts a dialog without buttons', { buttons: [] }, { defaultId: 0, cancelId: 0 }],
])('%s', (_, change, ids) => {
  expect(resolveButtonIds({ ...request, ...change })).toEqual(ids)
})

test('escapes all text in the page of a dialog', () => {
  const text = `</p><script>"x" & 'y'`
  const page = buildDialogHtml({ ...request, title: text, message: text, detail: text, buttons: [text] })
  expect(page).not.toContain(text)
  expect(page.split('&lt;/p&gt;&lt;script&gt;&quot;x&quot; &amp; &#39;y&#39;')).toHaveLength(6)
})
