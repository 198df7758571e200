import { expect, it } from 'vitest'
import { updateRefusalReason } from './update-refusal.ts'

it.each([
  ['allows updates in /Applications', {}, '/Applications/Vesk.app/Contents/MacOS/Vesk', 'darwin', undefined],
  [
    'allows updates in the user’s own Applications folder',
    {},
    '/Users/me/Applications/Tools/Vesk.app/Contents/MacOS/Vesk',
    'darwin',
    undefined,
  ],
  [
    'allows updates in /Applications under its full path',
    {},
    '/System/Volumes/Data/Applications/Vesk.app/Contents/MacOS/Vesk',
    'darwin',
    undefined,
  ],
  [
    'refuses updates in the Downloads folder',
    {},
    '/Users/me/Downloads/Vesk.app/Contents/MacOS/Vesk',
    'darwin',
    'location',
  ],
  [
    'refuses updates on another disk',
    {},
    '/Volumes/Vesk/Applications/Vesk.app/Contents/MacOS/Vesk',
    'darwin',
    'location',
  ],
  ['allows updates outside an app bundle', {}, '/Users/me/vesk/node', 'darwin', undefined],
  ['allows updates in any folder on Linux', {}, '/home/me/Vesk.app/vesk', 'linux', undefined],
  [
    'refuses updates in an isolated profile',
    { MARLO_PATH_ROOT: ' /tmp/x ' },
    '/Applications/Vesk.app/Contents/MacOS/Vesk',
    'darwin',
    'profile',
  ],
  [
    'allows updates if the variable for the profile is blank',
    { MARLO_USER_DATA_DIR: '  ' },
    '/opt/vesk/vesk',
    'linux',
    undefined,
  ],
] as const)('%s', (_title, env, executable, platform, reason) => {
  expect(updateRefusalReason(env, executable, platform)).toBe(reason)
})
