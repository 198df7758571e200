import type { PublishAnswer } from '../../../shared/benchmark/publication.ts'

/** Ends a publication before anything is sent. */
export class PublishRefusal extends Error {
  constructor(
    message: string,
    readonly answer: PublishAnswer = { ok: false, error: message },
  ) {
    super(message)
  }
}

/** A text refuses; nothing lets a publication go on. */
export function refuseWith(problem: string | null | undefined): void {
  if (problem) throw new PublishRefusal(problem)
}
