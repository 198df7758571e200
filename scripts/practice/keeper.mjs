// Holds the practice world open until its standard input closes, as it does however its starter ends, even by a kill.
// The last keeper to leave ends all that still runs in the world.
import { once } from 'node:events'
import { alone, isNeeded, need } from '../side-by-side.mjs'
import { endProcessesOf } from './processes.mjs'

const [home, door, stays] = process.argv.slice(2)
const letGo = need(stays)
console.log('open')
await once(process.stdin.resume(), 'close')
await alone(door, async () => {
  letGo()
  if (!isNeeded(stays)) await endProcessesOf(home)
})
