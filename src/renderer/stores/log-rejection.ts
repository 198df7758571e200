/** Returns a promise with the same outcome, and logs the error if it rejects. */
export const logRejection = <T>(answer: Promise<T>, what: string, level: 'error' | 'warn' = 'error'): Promise<T> =>
  answer.catch((error) => {
    console[level](what, error)
    throw error
  })
