import { isDeepLink } from '../../shared/deep-link.ts'

/** The arguments that are the person's own: a build in development is started with the runtime and the script before them. */
const ownArguments = (argv: string[], packaged: boolean) => (packaged ? argv : argv.slice(2))

/** The value of `--dir`. */
export function dirArgument(argv: string[], packaged: boolean): string | undefined {
  const own = ownArguments(argv, packaged)
  const at = own.indexOf('--dir')
  return at < 0 ? undefined : own[at + 1]
}

export const linkArgument = (argv: string[]): string | undefined => argv.find(isDeepLink)
