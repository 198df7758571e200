import { expect, it } from 'vitest'
import { buildOverseerScript } from './overseer.ts'

const script = "/Users/me/it's/plugins/vesk-supervisor/scripts/overseer.sh"
const launcher = '/tmp/vesk-overseer-1/Vesk Dovuziva.command'

it('starts the overseer script with the environment variables that are set', () => {
  const env = { VESK_CLAUDE: "/opt/o'clock", VESK_QVA: '', MARLO_PATH_ROOT: '/r $x', HOME: '/Users/me' }
  expect(buildOverseerScript(script, env, () => true, launcher)).toEqual({
    ok: true,
    script: `#!/bin/zsh
rm -f -- '/tmp/vesk-overseer-1/Vesk Dovuziva.command'; rmdir -- '/tmp/vesk-overseer-1' 2>/dev/null
export MARLO_PATH_ROOT='/r $x'
export VESK_CLAUDE='/opt/o'\\''clock'
exec '/Users/me/it'\\''s/plugins/vesk-supervisor/scripts/overseer.sh' --name vesk-overseer
`,
  })
})

it.each([
  ['a relative path', 'not-absolute', script.slice(1), {}],
  ['a line break in the path', 'unsafe-path', script.replace('me', 'm\ne'), {}],
  ['another program', 'not-overseer', '/bin/sh', {}],
  ['a missing script', 'missing', script.replace('me', 'you'), {}],
  ['a control character in a variable', 'unsafe-path', script, { VESK_QVA: '/opt\u007f' }],
])('rejects %s, and gives the reason %s', (_what, reason, path, env) => {
  expect(buildOverseerScript(path, env, (file) => file === script, launcher)).toEqual({ ok: false, reason })
})
