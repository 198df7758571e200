import describer from 'cronstrue'
import { isPlainNumber, splitCronFields } from './cron-expression.ts'

/** An expression as an English sentence. The describer refuses with a plain string, not with an error. */
export function describeCron(expression: string): string {
  const fields = expression.trim().split(/\s+/)
  if (fields.length !== 5 && fields.length !== 6) throw new Error('Expected 5 or 6 fields')
  return describer.toString(fields.join(' '))
}

function sentenceOf(expression: string): string | undefined {
  try {
    return describer.toString(expression)
  } catch {
    return undefined
  }
}

/** The sentence of a stored expression, or the expression itself where it cannot be read. */
export const describeStoredCron = (cron: string) => sentenceOf(cron) ?? cron

/** For the middle of a sentence. The seconds are left out, unless they are what says how often it runs. */
export function describeRecipeCron(cron: string): string {
  const [second = '0'] = splitCronFields(cron) ?? []
  const described = isPlainNumber(second) ? cron.split(' ').slice(1).join(' ') : cron
  return sentenceOf(described)?.toLowerCase() ?? cron
}
