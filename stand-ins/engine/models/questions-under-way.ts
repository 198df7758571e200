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

/** The chats whose questions the model is busy with. */
export const chatsAnsweredBy = ({ provider, model }: Omit<ChatQuestion, 'chat'>): string[] => {
  const own = [...underWay].filter((question) => question.provider === provider && question.model === model)
  return [...new Set(own.map(({ chat }) => chat))]
}
