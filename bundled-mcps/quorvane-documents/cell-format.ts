/** How a cell shows its number, and how a text of that form becomes a number again. */
export type CellFormat =
  { kind: 'plain' | 'text' | 'date' | 'time' | 'hours' | 'percent' } | { kind: 'money'; unit: string }

const inRanges = (id: number, ...ranges: [number, number][]) => ranges.some(([a, b]) => id >= a && id <= b)

/** Formats with a low number have no code in the file. */
export function builtInFormat(id: number): CellFormat {
  if (id === 9 || id === 10) return { kind: 'percent' }
  if (id === 46) return { kind: 'hours' }
  if (id === 49) return { kind: 'text' }
  if (inRanges(id, [18, 21], [32, 35], [45, 47], [55, 56])) return { kind: 'time' }
  if (inRanges(id, [14, 22], [27, 36], [50, 58])) return { kind: 'date' }
  return { kind: 'plain' }
}

export function formatOf(code: string): CellFormat {
  const shown = code.replace(/[_*]./g, '')
  const unit = /\[\$([^\]-]+)/.exec(shown)?.[1] ?? /\p{Sc}/u.exec(shown.replace(/\[[^\]]*\]/g, ''))?.[0]
  const [first = ''] = shown.replace(/"[^"]*"|\\./g, '').split(';')
  if (/\[(h+|m+|s+)\]/i.test(first)) return { kind: 'hours' }
  const letters = first.replace(/\[[^\]]*\]/g, '').replace(/general/gi, '')
  if (/[yde]/i.test(letters.replace(/e[+-]/gi, ''))) return { kind: 'date' }
  if (/[hs]/i.test(letters)) return { kind: 'time' }
  if (/m/i.test(letters)) return { kind: 'date' }
  if (letters.includes('%')) return { kind: 'percent' }
  if (letters.trim() === '@') return { kind: 'text' }
  return unit ? { kind: 'money', unit: unit.trim() } : { kind: 'plain' }
}

/** The code, or the number of one that is built in, for a value of this form. */
export function formatCode(format: CellFormat, text: string): string | number {
  if (format.kind === 'money') return `#,##0.00 "${format.unit}"`
  if (format.kind === 'date') return text.includes(':') ? 22 : 14
  if (format.kind === 'percent') return text.includes('.') ? 10 : 9
  return { time: 21, hours: 46, text: 49, plain: 0 }[format.kind]
}

const DAY = 86_400
/** The first day of 1970 in the count that begins with 1900. */
const UNIX_START = 25_569
const YEARS_TO_1904 = 1462
/** Until then the count is one day short: it knows a 29 February 1900. */
const MARCH_1900 = 61

/** Spreadsheets count with 15 digits, and show no more. */
const exact = (number: number) => String(Number(number.toPrecision(15)))

const two = (number: number) => String(number).padStart(2, '0')

function clock(days: number): string {
  const seconds = Math.round(Math.abs(days) * DAY)
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  return `${days < 0 ? '-' : ''}${parts.map(two).join(':')}`
}

function dateText(serial: number, startsIn1904: boolean): string {
  const days = startsIn1904 ? serial + YEARS_TO_1904 : serial < MARCH_1900 - 1 ? serial + 1 : serial
  const date = new Date(Math.round((days - UNIX_START) * DAY) * 1000)
  if (Number.isNaN(date.getTime())) return String(serial)
  const [day = '', time = ''] = date.toISOString().split('T')
  return serial % 1 === 0 ? day : `${day} ${time.slice(0, 8)}`
}

export function shownNumber(value: string, format: CellFormat, startsIn1904: boolean): string {
  const number = Number(value)
  if (!value.trim() || Number.isNaN(number)) return value
  switch (format.kind) {
    case 'percent':
      return `${exact(number * 100)}%`
    case 'money':
      return `${exact(number)} ${format.unit}`
    case 'hours':
      return clock(number)
    case 'time':
      // Hours that were added up are no time in the year 1900, though their format may not say so.
      return number < 366 ? clock(number) : dateText(number, startsIn1904)
    case 'date':
      if (number < 0) return value
      return number < 1 && !startsIn1904 ? clock(number) : dateText(number, startsIn1904)
    default:
      return value.length > 16 && value.includes('.') ? exact(number) : value
  }
}

/**
 * The number that a text stands for which has the form of a shown one. Others stay texts: "007" and "+49 30 123" are no
 * numbers to people.
 */
export function numberFrom(
  text: string,
  present: CellFormat,
  startsIn1904: boolean,
): { number: number; format: CellFormat } | undefined {
  if (present.kind === 'text') return
  const [, sign, hours, minutes, seconds] = /^(-?)(\d{2,5}):([0-5]\d):([0-5]\d)$/.exec(text) ?? []
  if (hours !== undefined) {
    const number = (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / DAY
    const kind = number < 1 && !sign && present.kind !== 'hours' ? 'time' : 'hours'
    return { number: sign ? -number : number, format: { kind } }
  }
  const [, percent] = /^(-?\d+(?:\.\d+)?)%$/.exec(text) ?? []
  if (percent) return { number: Number(`${percent}e-2`), format: { kind: 'percent' } }
  const [, amount, unit = ''] = /^(-?\d+(?:\.\d+)?) (\S+)$/.exec(text) ?? []
  if (amount && (/^\p{Sc}$/u.test(unit) || (present.kind === 'money' && present.unit === unit)))
    return { number: Number(amount), format: { kind: 'money', unit } }
  const number = serialOf(text, startsIn1904)
  return number === undefined ? undefined : { number, format: { kind: 'date' } }
}

function serialOf(text: string, startsIn1904: boolean): number | undefined {
  const [, day, time = '00:00:00'] = /^(\d{4}-\d\d-\d\d)(?:[ T](\d\d:\d\d:\d\d))?$/.exec(text) ?? []
  const date = new Date(`${day}T${time}Z`)
  // A 30 February would become a day in March.
  if (Number.isNaN(date.getTime()) || date.toISOString().slice(0, 10) !== day) return
  const days = date.getTime() / 1000 / DAY + UNIX_START
  const serial = startsIn1904 ? days - YEARS_TO_1904 : days < MARCH_1900 ? days - 1 : days
  return serial >= (startsIn1904 ? 0 : 1) ? serial : undefined
}
