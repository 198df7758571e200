/** Reads each object once, and keeps the answer for as long as the object lives. For objects that do not change. */
export function oncePerObject<From extends object, Answer>(read: (from: From) => Answer): (from: From) => Answer {
  const answers = new WeakMap<From, Answer>()
  return (from) => {
    const known = answers.get(from)
    if (known !== undefined || answers.has(from)) return known as Answer
    const answer = read(from)
    answers.set(from, answer)
    return answer
  }
}
