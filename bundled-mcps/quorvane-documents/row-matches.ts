import type { Element } from '@xmldom/xmldom'
import { type Match, type Replacement, withPlainBlanks } from './text-matches.ts'
import { around, type Piece } from './text-pieces.ts'

export interface Paragraph {
  element: Element
  pieces: Piece[]
  matches: Match[]
}

const cellsIn = (row: string) => row.replace(/^\| *| *\|$/g, '').split(/ *\| */)

/** Finds whole cells beside each other as they are read, with a line between them. Each changes for itself. */
export function findInRows(paragraphs: Paragraph[], replacements: Replacement[]): void {
  const wanted = replacements
    .map(({ find, replace }) => ({ find, old: cellsIn(find), made: cellsIn(replace) }))
    .filter(({ old, made }) => old.length > 1 && old.length === made.length)
  if (wanted.length === 0) return
  const rows = new Map<Element, Map<Element, Paragraph[]>>()
  for (const paragraph of paragraphs) {
    const cell = around(paragraph.element, 'tc')
    const row = cell && around(cell, 'tr')
    if (!row) continue
    const cells = rows.get(row) ?? new Map<Element, Paragraph[]>()
    rows.set(row, cells.set(cell, [...(cells.get(cell) ?? []), paragraph]))
  }
  const textOf = (cell: Paragraph[]) =>
    cell.map(({ pieces }) => withPlainBlanks(pieces.map(({ text }) => text).join(''))).join(' ')
  for (const cells of Array.from(rows.values(), (row) => [...row.values()])) {
    const texts = cells.map(textOf)
    for (const { find, old, made } of wanted)
      for (const first of cells.keys()) {
        if (old.some((text, i) => text !== texts[first + i])) continue
        const changed = old.flatMap((text, i) => (text === made[i] ? [] : { text, replace: made[i]!, at: first + i }))
        // An empty cell has no text whose look a new one could take.
        if (changed.some(({ text, at }) => !text || cells[at]!.length > 1)) continue
        // The first of two equal matches counts, and this one knows better what is meant.
        for (const { text, replace, at } of changed)
          cells[at]![0]!.matches.unshift({ find, replace, from: 0, to: text.length })
      }
  }
}
