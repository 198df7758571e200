/** Has `ps` write names as they are, whatever letters they have, and times in English. */
export const psEnvironment = (): NodeJS.ProcessEnv => ({
  ...process.env,
  LC_ALL: undefined,
  LC_CTYPE: process.platform === 'darwin' ? 'UTF-8' : 'C.UTF-8',
  LC_TIME: 'C',
})
