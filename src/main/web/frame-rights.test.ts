import { expect, it } from 'vitest'
import { indexPage } from '../index-page.ts'
import { isPermissionGranted } from './frame-rights.ts'

const WISHES: [permission: string, mediaTypes?: string[]][] = [
  ['media', ['audio']],
  ['media', ['audio', 'video']],
  ['media', []],
  ['clipboard-sanitized-write'],
  ['clipboard-read'],
  ['geolocation'],
  ['notifications'],
  ['openExternal'],
]

it.each([
  [
    'Vesk’s page only the microphone and copying',
    true,
    `${indexPage}#/settings`,
    [['media', ['audio']], ['clipboard-sanitized-write']],
  ],
  ['the same page in a frame no permissions', false, indexPage, []],
  ['a dialog no permissions', true, 'data:text/html,Quit', []],
  ['a file next to the page no permissions', true, `${indexPage}.html`, []],
  ['a worker without an address no permissions', true, undefined, []],
])('grants %s', (_name, isMainFrame, requestingUrl, granted) => {
  const asker = { isMainFrame, requestingUrl }
  expect(WISHES.filter(([permission, types]) => isPermissionGranted(permission, asker, types))).toEqual(granted)
})
