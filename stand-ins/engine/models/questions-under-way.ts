/** A question of a chat. What Vesk itself wants to know, such as what is worth remembering, is none. */
interface ChatQuestion {
  provider: string
  model: string
  chat: string
}

const underWay = new Set<ChatQuestion>()

/** The model is busy with the question until what this returns is called. */
export function beginQuestion(question: ChatQuestion): () => void {
  underWay.add(question)
  return () => void underWay.delete(question)
}

/** Whether the model is busy with a question of another chat. */
export const answersAnother = ({ provider, model, chat }: ChatQuestion) =>
  [...underWay].some((other) => other.provider === provider && other.model === model && other.chat !== chat)
