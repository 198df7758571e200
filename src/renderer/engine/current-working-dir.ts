/** The folder for which this window was opened. */
export const currentWorkingDir = (): string => window.appConfig.get('MARLO_WORKING_DIR') ?? ''
