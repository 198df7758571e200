type Tell = (title: string, reason: string) => void

let tell: Tell | undefined

/** The notices are made of buttons, so they come to these, and not the other way round. */
export function tellLateFailuresBy(teller: Tell) {
  tell = teller
}

/** Of a click whose button has gone meanwhile. */
export const tellLateFailure: Tell = (title, reason) => tell?.(title, reason)
