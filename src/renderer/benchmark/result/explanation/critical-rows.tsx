import { isNumber, listOrEmpty, textOrNull, textsOf } from '../../../../shared/checks.ts'
import { isRecord, membersOf } from '../../../../shared/is-record.ts'
import { Note } from './explained.tsx'

function criticalRowText({ check, factor, suppressed, why }: Record<string, unknown>): string {
  const [note] = textsOf([suppressed || null])
  const end = [note && ` (suppressed — ${note})`, textOrNull(why) && ` · ${why}`].filter(Boolean).join('')
  return `${textOrNull(check) ?? 'unnamed'}: factor ${isNumber(factor) ? factor : 'unavailable'}${end}`
}

/** The factors of a score's critical multiplier, as the scorer wrote them. */
export const CriticalRows = ({ critical }: { critical: unknown }) =>
  listOrEmpty(membersOf(critical).rows)
    .filter(isRecord)
    // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a verdict do not move
    .map((row, at) => <Note key={at}>{criticalRowText(row)}</Note>)
