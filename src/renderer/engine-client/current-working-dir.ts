/** The folder that this window was opened for. */
export const currentWorkingDir = (): string => window.appConfig.get('MARLO_WORKING_DIR') ?? ''
