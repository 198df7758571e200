/** A refusal with a finished sentence and a code, both of which may be told to whoever called from outside. */
export class DesktopCallError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}
