import { type DataField, getPieceText, isCitation } from '../office/data-fields.ts'
import { distributeText } from './distribute-text.ts'
import type { Match } from './matches.ts'
import type { Paragraph } from './paragraphs.ts'
import { isSecondCopy, TEXT_ELEMENTS } from './pieces.ts'
import { editElement, type Writing } from './writing.ts'

/**
 * Splits a replacement into changes inside and outside of fields. Office programs refresh fields from their data, and
 * changes inside them can't be tracked.
 */
export function splitByFields(match: Match, { pieces }: Paragraph, writing: Writing): Match[] {
  const parts: { field: DataField | boolean; from: number; text: string }[] = []
  for (const { element, text, from } of pieces) {
    const inside = text.slice(Math.max(0, match.from - from), Math.max(0, match.to - from))
    if (!inside) continue
    const field =
      writing.dataFields.get(element) ??
      // Rewritten text keeps its citations, but deleted text may include them.
      (writing.untracked.has(element) || (match.replace !== '' && isCitation(element)))
    const last = parts.at(-1)
    if (last?.field === field) last.text += inside
    else parts.push({ field, from: Math.max(from, match.from), text: inside })
  }
  if (parts.length < 2) return [match]
  /** Only changes the parts inside of fields, or only the others. Returns undefined unless there is exactly one way. */
  const distribute = (isInField: boolean) =>
    distributeText(
      match.replace,
      parts.map(({ field, text }) => ((field !== false) === isInField ? undefined : text)),
    )
  const texts = distribute(true) ?? distribute(false)
  if (!texts) {
    const fields = parts.filter(({ field }) => field).map(({ text }) => `"${text}"`)
    writing.report.obstacles.add(
      `Part of "${match.find}" is in a separate field: ${fields.join(' and ')}. Replace the text of the field and the text around it separately.`,
    )
    return []
  }
  return parts.flatMap(({ from, text }, i) =>
    texts[i] === text ? [] : [{ ...match, from, to: from + text.length, replace: texts[i]!, marks: undefined }],
  )
}

/** Updates the stored data behind changed text, and every other place that shows the same data. */
export function updateStoredData(writing: Writing): void {
  const { dataFields, edited, report } = writing
  const places = [...new Set(dataFields.values())]
  const textOf = ({ pieces }: DataField) =>
    pieces.map((piece) => edited.get(piece)?.text ?? getPieceText(piece)).join('')
  const stored = new Map<DataField['datum'], string>()
  for (const place of places.filter(({ pieces }) => pieces.some((piece) => edited.has(piece)))) {
    const text = textOf(place)
    const other = stored.get(place.datum)
    if (!place.datum)
      report.obstacles.add(
        `"${text}" would be in a field whose stored value differs from the text that it shows, such as a date or a choice. Change it in Word.`,
      )
    else if (other !== undefined && other !== text)
      report.obstacles.add(
        `"${other}" and "${text}" would be in places that always show the same text. Use one text for both.`,
      )
    else stored.set(place.datum, text)
  }
  for (const [datum, text] of stored) datum!.write(text)
  let followers = 0
  for (const place of places) {
    const text = stored.get(place.datum)
    const [first] = place.pieces
    if (text === undefined || textOf(place) === text || first?.localName !== 't') continue
    if (!isSecondCopy(first)) followers++
    for (const piece of place.pieces.filter(({ localName }) => TEXT_ELEMENTS.includes(localName!)))
      editElement(piece, [{ from: 0, to: getPieceText(piece).length, text: piece === first ? text : '' }], writing)
  }
  if (followers > 0) report.mention('followers', String(followers))
}
