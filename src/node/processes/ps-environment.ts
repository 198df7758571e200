/**
 * Makes `ps` print names unchanged, in any alphabet, and dates in English. On Linux, only `LC_ALL` can do that: if
 * another variable names a language that isn't installed, `ps` ignores the rest.
 */
export const buildPsEnvironment = (): NodeJS.ProcessEnv => ({
  ...process.env,
  ...(process.platform === 'darwin' ? { LC_ALL: undefined, LC_CTYPE: 'UTF-8', LC_TIME: 'C' } : { LC_ALL: 'C.UTF-8' }),
})
