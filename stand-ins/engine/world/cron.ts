/** Second, minute, hour, day of the month, month, day of the week: the values that each field allows. */
export type Cron = Set<number>[]

const RANGES = [
  [0, 59],
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7],
] as const

const NAMES = [
  ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'],
  ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'],
]

/** Reads an expression of six fields, or of five without the seconds; undefined when it is none. */
export function parseCron(expression: string): Cron | undefined {
  const given = expression.trim().toLowerCase().split(/\s+/)
  const fields = given.length === 5 ? ['0', ...given] : given
  if (fields.length !== 6) return undefined
  const cron = fields.map((field, i) => parseField(field, i))
  if (cron.some((values) => !values?.size)) return undefined
  const days = cron[5]!
  if (days.has(7)) days.add(0)
  return cron as Cron
}

function parseField(field: string, place: number): Set<number> | undefined {
  const [least, most] = RANGES[place]!
  const number = (text: string) => {
    const named = place === 4 ? NAMES[0]!.indexOf(text) + 1 : place === 5 ? NAMES[1]!.indexOf(text) : -1
    if (named > 0 || (place === 5 && named === 0)) return named
    return /^\d+$/.test(text) ? Number(text) : Number.NaN
  }
  const values = new Set<number>()
  for (const part of field.split(',')) {
    const [range = '', step = '1', extra] = part.split('/')
    const [from = '', to = part.includes('/') ? String(most) : from] =
      range === '*' || range === '?' ? [String(least), String(most)] : range.split('-')
    const [start, end, by] = [number(from), number(to), Number(step)]
    if (extra !== undefined || !(start >= least && end <= most && start <= end && Number.isInteger(by) && by > 0))
      return undefined
    for (let value = start; value <= end; value += by) values.add(value)
  }
  return values
}

/** Whether a moment is one of the expression's, to the second. */
export function isDue(cron: Cron, moment: Date): boolean {
  const [second, minute, hour, day, month, weekday] = cron as [
    Set<number>,
    Set<number>,
    Set<number>,
    Set<number>,
    Set<number>,
    Set<number>,
  ]
  const dayFits = day.has(moment.getDate())
  const weekdayFits = weekday.has(moment.getDay())
  // With both days given, either of them counts.
  const onDay = day.size < 31 && weekday.size < 7 ? dayFits || weekdayFits : dayFits && weekdayFits
  return (
    onDay &&
    month.has(moment.getMonth() + 1) &&
    hour.has(moment.getHours()) &&
    minute.has(moment.getMinutes()) &&
    second.has(moment.getSeconds())
  )
}
