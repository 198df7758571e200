/** Keeps a late answer from replacing a newer one. */
export interface AnswerOrder {
  /** Called before asking. What it gives is called with the answer in hand, and says whether that is still news. */
  ask: () => () => boolean
  /** Something newer is known than whatever is still on its way, such as the answer to an action. */
  overtake: () => void
}

export function createAnswerOrder(): AnswerOrder {
  let asked = 0
  let applied = 0
  return {
    ask: () => {
      const number = ++asked
      return () => {
        if (number < applied) return false
        applied = number
        return true
      }
    },
    overtake: () => {
      applied = ++asked
    },
  }
}
