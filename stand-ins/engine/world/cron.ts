import { Cron, CronPattern } from 'croner'

const FIELDS = {
  second: ['second', 0, 59],
  minute: ['minute', 0, 59],
  hour: ['hour', 0, 23],
  day: ['day of the month', 1, 31],
  month: ['month', 1, 12],
  dayOfWeek: ['day of the week', 0, 7],
} as const

const OPTIONS = {
  // 5/15 begins at 5.
  sloppyRanges: true,
  // Where summer time begins or ends, 2,14 is two times of day as 2 is one: neither lost nor repeated.
  fixedTimeRule: 'no-wildcard',
} as const

/** Reads an expression of six fields, or of five without the seconds. A text says why it is none. */
export function parseCron(expression: string): Cron | string {
  const count = expression.trim().split(/\s+/).length
  if (count !== 5 && count !== 6) return `“${expression}” is no cron expression of six fields.`
  const read = Cron.validate(expression, OPTIONS)
  if (read.valid) return new Cron(expression, OPTIONS)
  const [name, least, most] = FIELDS[read.field as keyof typeof FIELDS]
  return `The engine cannot read “${read.value}” as the ${name}. It takes numbers from ${least} to ${most}, and lists, ranges and steps of them.`
}

/** Whether it names times of day, and not how often. */
export const isByTheClock = (cron: Cron) => new CronPattern(cron.getPattern()!, undefined, OPTIONS).isFixedTime

/** The first moment of an expression after a given one, by this computer's time. Infinity when none ever comes. */
export const nextDue = (cron: Cron, after: number): number =>
  cron.nextRun(new Date(after))?.getTime() ?? Number.POSITIVE_INFINITY
