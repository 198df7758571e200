const PAUSE_MS = 100

/** Calls at once, and then at most ten times a second. The last call is always made, at `flush` at the latest. */
export function joinedCalls(call: () => void, pauseMs = PAUSE_MS) {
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
