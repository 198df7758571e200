import { useEffect, useEffectEvent, useRef } from 'react'

/** Closes a dialog when what runs has gone well, also when an earlier opening of it began that. */
export function useCloseWhenDone({ isRunning, answer }: { isRunning: boolean; answer: unknown }, onClose: () => void) {
  const close = useEffectEvent(onClose)
  const hasRun = useRef(false)
  useEffect(() => {
    if (isRunning) hasRun.current = true
    else if (hasRun.current && answer !== undefined) close()
  }, [isRunning, answer])
}
