import { createAnswerOrder } from '../../stores/answer-order.ts'

/**
 * For a state that can be read, and that the answer to each change of it holds too. Both are called before asking; what
 * they give says, with the answer in hand, whether that is still news.
 */
export function createChangeOrder() {
  const [reads, changes] = [createAnswerOrder(), createAnswerOrder()]
  return {
    read: reads.ask,
    change: () => {
      const isNewest = changes.ask()
      return () => {
        if (!isNewest()) return false
        // A read that began before this change ended may not know of it.
        reads.overtake()
        return true
      }
    },
  }
}
