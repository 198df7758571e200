/**
 * Calls `read` only once per object, and caches the result for as long as the object exists. Only use this for objects
 * that don't change.
 */
export function cachePerObject<From extends object, Answer>(read: (from: From) => Answer): (from: From) => Answer {
  const answers = new WeakMap<From, Answer>()
  return (from) => {
    const known = answers.get(from)
    if (known !== undefined || answers.has(from)) return known as Answer
    const answer = read(from)
    answers.set(from, answer)
    return answer
  }
}
