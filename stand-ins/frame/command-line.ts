import type { CommandLine } from 'electron'

/** The frame's own switches, by name: given before the main script, or added by it. */
export const switches = new Map<string, string>()

export const commandLine: Pick<CommandLine, 'appendSwitch' | 'getSwitchValue'> = {
  appendSwitch: (name, value = '') => void switches.set(name, value),
  getSwitchValue: (name) => switches.get(name) ?? '',
}

/** The whole command line of this process, for starting the same again. */
export const launchedAs: string[] = []
