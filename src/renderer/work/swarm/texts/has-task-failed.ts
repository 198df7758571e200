/** Whether a task's status, in the engine's own words, tells of a failure. */
export const hasTaskFailed = (status: string) => /fail|error/i.test(status)
