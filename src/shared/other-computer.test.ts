import { expect, it } from 'vitest'
import { isOnOtherComputer } from './other-computer.ts'

it.each([
  [String.raw`\\thief\share\a.yaml`, 'on another computer than', String.raw`C:\desk`, true],
  ['//thief/share/a.yaml', 'on another computer than', String.raw`\\nas\desk`, true],
  [String.raw`\\NAS\keys\a.env`, 'on the same computer as', String.raw`\\nas\desk`, false],
  [String.raw`D:\a.env`, 'on the same computer as', String.raw`C:\desk`, false],
  ['/home/ann/a.env', 'on the same computer as', '/home/ann/desk', false],
])('knows that %s is %s %s', (path, _where, folder, isElsewhere) => {
  expect(isOnOtherComputer(path, folder)).toBe(isElsewhere)
})
