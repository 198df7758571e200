type Values = readonly number[]

/** The values that each field allows, in rising order. Sunday is 0. */
export type Cron = [second: Values, minute: Values, hour: Values, day: Values, month: Values, weekday: Values]

interface Field {
  name: string
  least: number
  most: number
  /** From the least value on. */
  names?: string[]
}

const FIELDS: Field[] = [
  { name: 'second', least: 0, most: 59 },
  { name: 'minute', least: 0, most: 59 },
  { name: 'hour', least: 0, most: 23 },
  { name: 'day of the month', least: 1, most: 31 },
  { name: 'month', least: 1, most: 12, names: 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ') },
  { name: 'day of the week', least: 0, most: 7, names: 'sun mon tue wed thu fri sat'.split(' ') },
]

const HOUR_MS = 3_600_000
/** From one 29 February to the next it may be eight years. */
const LONGEST_WAIT_DAYS = 8 * 366

/** Reads an expression of six fields, or of five without the seconds. A text says why it is none. */
export function parseCron(expression: string): Cron | string {
  const given = expression.trim().split(/\s+/)
  const texts = given.length === 5 ? ['0', ...given] : given
  if (texts.length !== 6) return `“${expression}” is no cron expression of six fields.`
  const fields = texts.map((text, place) => parseField(text.toLowerCase(), FIELDS[place]!))
  const wrong = fields.indexOf(undefined)
  if (wrong < 0) return fields as Cron
  const { name, least, most } = FIELDS[wrong]!
  return `The engine cannot read “${texts[wrong]}” as the ${name}. It takes numbers from ${least} to ${most}, and lists, ranges and steps of them.`
}

function parseField(text: string, field: Field): Values | undefined {
  const { least, most, names = [] } = field
  const isWeekday = field === FIELDS.at(-1)
  const number = (word: string) =>
    names.includes(word) ? least + names.indexOf(word) : /^\d+$/.test(word) ? Number(word) : Number.NaN
  const values = new Set<number>()
  for (const part of text.split(',')) {
    const [, from = '', to, step] = /^([*?]|\w+)(?:-(\w+))?(?:\/(\d+))?$/.exec(part) ?? []
    const isAll = from === '*' || from === '?'
    const start = isAll && !to ? least : number(from)
    // Sunday is also 7, as at the end of sat-sun, but a step that has no end does not come to it twice.
    const last = to && isWeekday && start > 0 && number(to) === 0 ? '7' : to
    const end = last ? number(last) : isAll || step ? (isWeekday ? 6 : most) : start
    const by = Number(step ?? 1)
    if (!(start >= least && end <= most && start <= end && by > 0)) return undefined
    for (let value = start; value <= end; value += by) values.add(isWeekday ? value % 7 : value)
  }
  return [...values].sort((a, b) => a - b)
}

function isDueOn([, , , days, months, weekdays]: Cron, date: Date): boolean {
  if (!months.includes(date.getMonth() + 1)) return false
  const [dayFits, weekdayFits] = [days.includes(date.getDate()), weekdays.includes(date.getDay())]
  // With both days given, either of them counts.
  return days.length < 31 && weekdays.length < 7 ? dayFits || weekdayFits : dayFits && weekdayFits
}

/**
 * When the given hours of a day begin. Where summer time begins or ends, a time of day still comes once, and what runs
 * in every hour runs in as many as that day has.
 */
function hourStarts(hours: Values, date: Date): number[] {
  const at = (hour: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate(), hour).getTime()
  if (hours.length < 24) return hours.map(at)
  return Array.from({ length: Math.ceil((at(24) - at(0)) / HOUR_MS) }, (_, passed) => at(0) + passed * HOUR_MS)
}

/** The first moment of an expression after a given one, by this computer's time. Infinity when none ever comes. */
export function nextDue(cron: Cron, after: number): number {
  const [seconds, minutes, hours] = cron
  const today = new Date(after)
  for (let ahead = 0; ahead <= LONGEST_WAIT_DAYS; ahead++) {
    const date = new Date(today.getFullYear(), today.getMonth(), today.getDate() + ahead, 12)
    if (!isDueOn(cron, date)) continue
    for (const start of hourStarts(hours, date))
      for (const minute of minutes) {
        const at = (second: number) => start + minute * 60_000 + second * 1000
        if (at(seconds.at(-1)!) > after) return at(seconds.find((second) => at(second) > after)!)
      }
  }
  return Number.POSITIVE_INFINITY
}
