import { parseA1Ref } from '@borgar/fx/xlsx'
import { type CellFormat, isMoney } from './cell-format.ts'
import type { CellStyles } from './cell-styles.ts'
import type { Changes } from './changed-sheet.ts'
import { areaAt, attributeIn, type SheetText } from './sheet-text.ts'

const CELL = String.raw`\$?[A-Z]{1,3}\$?\d+`
/** Such as =B3, =B3+14 and =B3+B5. */
const GOING_ON = new RegExp(`^=(${CELL})(?:[-+]\\d+|\\+${CELL})?$`, 'i')
/** Growth, such as =C2/B2-1 and =(C2-B2)/B2, and a margin. */
const CHANGE = new RegExp(`/${CELL}-1$|^=\\((${CELL})-(${CELL})\\)/(?:\\1|\\2)$`, 'i')
/** Such as =B4/B2 and =B4/SUM(B$2:B$9). */
const QUOTIENT = new RegExp(`/(?:SUM\\()?(${CELL})(?::${CELL}\\))?$`, 'i')
const DAY = /^=(?:DATE|EDATE|EOMONTH|NOW|TODAY|WORKDAY)\((?:[^()]|\([^()]*\))*\)(?:[-+]\d+)?$/i

/** Whoever means 200% or more writes it so. */
const HIGHEST_SHARE = 2
/** In 1927. Numbers below it count days, or something else. */
const FIRST_DAY = 10_000

/**
 * Gives the style of a formula or a number where a percentage or a day was typed. It stays only when the new value surely is
 * one again, such as a share of money: a bare number misleads nobody, and an amount of "12425000%" does.
 */
export function typedStyles(
  sheet: SheetText,
  styles: CellStyles,
  written: Changes<number>,
): (value: string | number, style: number) => number {
  const formatAt = (address = ''): CellFormat | undefined => {
    const ref = parseA1Ref(address)
    const { top: row, left: column } = (ref && 'range' in ref && ref.range) || {}
    // Names may look like cells.
    if (row == null || column == null) return
    const style = written.at({ row, column })
    if (style !== undefined) return styles.formatOf(style)
    const [cell] = sheet.cellsWithin(areaAt({ row, column }))
    return cell && styles.formatOf(Number(attributeIn(cell.tag, 's') ?? 0))
  }
  const isShare = (formula: string) => {
    const whole = formatAt(QUOTIENT.exec(formula)?.[1])
    return CHANGE.test(formula) || (whole !== undefined && isMoney(whole))
  }
  const isAgain = (value: string | number, kind: 'percent' | 'date') => {
    if (typeof value === 'number') return kind === 'date' ? value >= FIRST_DAY : Math.abs(value) < HIGHEST_SHARE
    if (kind === 'date' ? DAY.test(value) : isShare(value)) return true
    return formatAt(GOING_ON.exec(value)?.[1])?.kind === kind
  }
  return (value, style) => {
    const { kind } = styles.formatOf(style)
    const isKept = (kind !== 'percent' && kind !== 'date') || isAgain(value, kind)
    return isKept ? style : styles.showing(style, { kind: 'plain' }, '')
  }
}
