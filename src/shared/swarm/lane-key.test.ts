import { expect, test } from 'vitest'
import { laneFileName, laneKeyOfFile } from './lane-key.ts'

test.each([
  ['verify::src/app.py', 'verify::src~sapp.py'],
  ['../../.ssh/id', '..~s..~s.ssh~sid'],
  ['C:\\notes', 'C:~bnotes'],
  // Keys that already look escaped have to be restored correctly, too.
  ['~s', '~ts'],
  ['~~/~', '~t~t~s~t'],
])('the files of the lane %s are named %s', (key, name) => {
  expect(laneFileName(key)).toBe(name)
  expect(laneKeyOfFile(name)).toBe(key)
})

test.each([
  ['src~~app', 'src~app'],
  ['src~app.py', 'src/app.py'],
  ['src~', 'src~'],
])('an older engine’s %s is %s', (name, key) => {
  expect(laneKeyOfFile(name)).toBe(key)
})
