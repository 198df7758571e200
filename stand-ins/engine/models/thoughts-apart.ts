import type { Piece } from './question.ts'

const OPEN = '<think>'
const CLOSE = '</think>'

/** How many characters at the end of a text may begin a mark. */
function openEnd(text: string, mark: string): number {
  for (let length = Math.min(text.length, mark.length - 1); length > 0; length--)
    if (mark.startsWith(text.slice(-length))) return length
  return 0
}

/** Some servers leave the thoughts of a model in its answer, between marks at the beginning. Here they are told apart. */
export async function* thoughtsApart(pieces: AsyncIterable<Piece>): AsyncGenerator<Piece> {
  let state: 'before' | 'thinking' | 'answering' = 'before'
  let held = ''
  function* settle(): Iterable<Piece> {
    if (held) yield { type: state === 'thinking' ? 'thought' : 'text', text: held }
    held = ''
  }
  for await (const piece of pieces) {
    if (piece.type !== 'text' || state === 'answering') {
      if (piece.type !== 'usage') yield* settle()
      yield piece
      continue
    }
    held += piece.text
    if (state === 'before') {
      const text = held.trimStart()
      if (OPEN.startsWith(text)) continue
      state = text.startsWith(OPEN) ? 'thinking' : 'answering'
      if (state === 'thinking') held = text.slice(OPEN.length).trimStart()
    }
    if (state === 'thinking') {
      const end = held.indexOf(CLOSE)
      const length = end < 0 ? held.length - openEnd(held, CLOSE) : end
      const [thought, rest] = [held.slice(0, length), held.slice(length)]
      if (thought) yield { type: 'thought', text: thought }
      held = rest
      if (end < 0) continue
      state = 'answering'
      held = rest.slice(CLOSE.length).trimStart()
    }
    yield* settle()
  }
  yield* settle()
}
