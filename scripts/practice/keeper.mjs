// A helper process that keeps the practice world open until its standard input closes. That happens whenever its parent
// process ends, even if the parent is killed. The last helper to exit ends every program that still runs in this world.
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
