// Starts Vesk for its person. Arguments go to the application.
import { runVesk } from './run-vesk.mjs'
import { fail } from './setup.mjs'

runVesk({ args: process.argv.slice(2) }).then(process.exit, fail)
