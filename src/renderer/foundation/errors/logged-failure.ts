/** Says a failure in the log on its way to whoever shows it. */
export const loggedFailure = <T>(what: string, answer: Promise<T>): Promise<T> =>
  answer.catch((error) => {
    console.error(what, error)
    throw error
  })
