// `npm run i18n:extract`, `i18n:compile` and `i18n:check`.
import { fail, SetupError, say } from '../setup.mjs'
import { compile, extract } from './catalogs.mjs'

const steps = { extract, compile, check: async () => (await import('./check.mjs')).check() }

try {
  const problems = (await steps[process.argv[2]]()) ?? []
  if (problems.length > 0) throw new SetupError(problems.join('\n'))
  say('All texts are in order')
} catch (error) {
  fail(error)
}
