/** The same answer. Why it fails is also said in the log. */
export const logged = <T>(answer: Promise<T>, what: string, level: 'error' | 'warn' = 'error'): Promise<T> =>
  answer.catch((error) => {
    console[level](what, error)
    throw error
  })
