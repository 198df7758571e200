// Node's own reader loses names after a byte order mark or an indented line, and cuts values at an escaped quote.
import { config, type DotenvConfigOptions } from 'dotenv'

/** `dotenv_config_path=…` and its like among the arguments. Options in the environment are read by the loader itself. */
const optionsFromArguments = (argv: string[]): DotenvConfigOptions =>
  Object.fromEntries(
    argv.flatMap((argument) => {
      const [, name, value] = /^dotenv_config_(path|encoding|quiet|debug|override)=(.+)$/.exec(argument) ?? []
      return name ? [[name, value]] : []
    }),
  )

/** Adds the variables of a `.env` file in the working folder. Those that are set already stay as they are. */
export function loadEnvironmentFile(): void {
  config({ quiet: true, ...optionsFromArguments(process.argv) })
}
