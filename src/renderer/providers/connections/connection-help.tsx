import type { ReactNode } from 'react'
import { FormattedMessage } from 'react-intl'
import { StatusRow } from '../../foundation/kit/status-row.tsx'
import { connectionHelpMessages as messages } from './messages.ts'

/** What providers, servers and networks say, in the words that most of them use. */
const signs: [keyof typeof messages, RegExp][] = [
  ['limit', /\b(402|429)\b|rate.?limit|quota|too many requests|insufficient|billing|credit/i],
  ['key', /\b401\b|unauthori[sz]ed|forbidden|authenticat|credential|\b(api.?)?key\b|token (is )?invalid/i],
  [
    'address',
    /ECONN|ENOTFOUND|EAI_AGAIN|EHOST|ETIMEDOUT|fetch failed|unreachable|(not|cannot|can't) (be )?reach|connection refused|timed? ?out|certificate|did not answer|invalid url/i,
  ],
  ['model', /\bmodel\b|\b404\b/i],
]

/** Some failures already end with what to do. */
const saysWhatToDo = /try again|check (the|that|your)|start (the|your)|pick another|choose another/i

/** What a person can do about a failed connection, as far as the failure's text tells. */
export function connectionHelp(error: string): keyof typeof messages | null {
  if (saysWhatToDo.test(error)) return null
  return signs.find(([, sign]) => sign.test(error))?.[0] ?? null
}

/** The failure in the provider's words, and what to do about it. */
export function ConnectionFailure({ error }: { error: string }) {
  const help = connectionHelp(error)
  return (
    <>
      {error}
      {help && (
        <>
          {/[.!?…]$/.test(error.trim()) ? ' ' : '. '}
          <FormattedMessage {...messages[help]} />
        </>
      )}
    </>
  )
}

/** The failure of a dialog's last step. */
export const ConnectionFailureRow = ({
  label,
  error,
  action,
}: {
  label: string
  error: string | undefined
  action?: ReactNode
}) =>
  error !== undefined && (
    <StatusRow tone="err" label={label} text={<ConnectionFailure error={error} />} action={action} />
  )
