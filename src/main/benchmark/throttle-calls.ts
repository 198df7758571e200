const PAUSE_MS = 100

/**
 * Throttles `call`: it runs immediately, and then at most every `pauseMs`. The last call is never dropped: it runs
 * after the pause, or in `flush` if that comes first.
 */
export function throttleCalls(call: () => void, pauseMs = PAUSE_MS) {
  let timer: NodeJS.Timeout | undefined
  let isWaiting = false
  const make = () => {
    isWaiting = false
    call()
    timer = setTimeout(() => {
      timer = undefined
      if (isWaiting) make()
    }, pauseMs)
  }
  return {
    ask() {
      if (timer) isWaiting = true
      else make()
    },
    flush() {
      clearTimeout(timer)
      timer = undefined
      if (isWaiting) call()
      isWaiting = false
    },
  }
}
