import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'

type Environment = Record<string, string | undefined>

const systemFolders = ['/usr/sbin', '/sbin']

/**
 * The engine's environment. The folder of the engine's own tools comes first in PATH. The secret is only passed here,
 * never as an argument.
 */
export function buildServeEnv(
  secret: string,
  binaryPath: string,
  extra: Environment = {},
  { base = process.env, platform = process.platform }: { base?: Environment; platform?: NodeJS.Platform } = {},
): Environment {
  const windows = platform === 'win32'
  const { delimiter, dirname, join } = windows ? path.win32 : path.posix
  const env: Environment = { ...base }
  const folder = dirname(binaryPath)
  const home = env.HOME || homedir()
  env.HOME = home

  if (windows) {
    // Windows ignores the case of variable names, so a second spelling of PATH would hide the first.
    const spellings = Object.keys(env).filter((name) => name.toUpperCase() === 'PATH')
    const old = spellings.map((name) => env[name]).find(Boolean)
    for (const name of spellings) delete env[name]
    env.Path = [folder, old].filter(Boolean).join(delimiter)
    env.USERPROFILE = home
    env.APPDATA ||= join(home, 'AppData', 'Roaming')
    env.LOCALAPPDATA ||= join(home, 'AppData', 'Local')
  } else {
    const entries = [folder, ...(env.PATH ? env.PATH.split(delimiter) : [])]
    env.PATH = [...entries, ...systemFolders.filter((entry) => !entries.includes(entry))].join(delimiter)
  }

  if (existsSync(join(folder, 'marlo-shim-common.sh'))) env.MARLO_TOOL_SHIM_DIR = folder
  const ending = windows ? '.exe' : ''
  for (const [variable, tool] of [
    ['QUORVANE_TAILSCALED', 'tailscaled'],
    ['QUORVANE_TAILSCALE_CLI', 'tailscale'],
  ] as const) {
    const program = join(folder, tool + ending)
    if (!env[variable] && existsSync(program)) env[variable] = program
  }

  for (const [name, value] of Object.entries(extra)) if (value !== undefined) env[name] = value
  env.MARLO_SERVER__SECRET_KEY = secret
  return env
}
