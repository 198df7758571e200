import { useEffect, useEffectEvent } from 'react'
import type { BegunKind } from './begun.ts'

/**
 * A dialog that opens while something runs that an earlier opening has begun shows things as they were before. `onDone`
 * hears when that has gone well, and can close it.
 */
export function useEarlierDone<Answer, About>(
  kind: BegunKind<Answer, About>,
  subject: string,
  onDone: (answer: Answer) => void,
) {
  const tell = useEffectEvent(onDone)
  useEffect(() => {
    if (!kind.isRunning(subject)) return
    const leave = kind.subscribe(() => {
      const end = kind.get(subject)?.end
      if (!end) return
      leave()
      if (end.ok) tell(end.answer)
    })
    return leave
  }, [kind, subject])
}
