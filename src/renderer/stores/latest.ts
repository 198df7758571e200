/** Where the answers to one question end up, of which only the newest counts. */
export interface Latest<T> {
  /**
   * Answers or rejects as `read` does. An answer that is older than what is known goes no further. One that comes in
   * parts asks `isNews` before it shows the next, and ends when it is none.
   */
  ask: (read: (isNews: () => boolean) => Promise<T>) => Promise<T>
  /** Something newer than whatever is still on its way, such as the answer to an action. */
  take: (answer: T) => void
  /** Nobody waits any more for what is on its way. */
  drop: () => void
}

export function createLatest<T>(take: (answer: T) => void, fail: (error: unknown) => void = () => {}): Latest<T> {
  let asked = 0
  let known = 0
  const isNews = (number: number) => {
    if (number < known) return false
    known = number
    return true
  }
  return {
    ask: async (read) => {
      const number = ++asked
      try {
        const answer = await read(() => isNews(number))
        if (isNews(number)) take(answer)
        return answer
      } catch (error) {
        if (isNews(number)) fail(error)
        throw error
      }
    },
    take: (answer) => {
      known = ++asked
      take(answer)
    },
    drop: () => {
      known = ++asked
    },
  }
}
