import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import { sidebarHintClass } from '../../foundation/sidebar/sidebar-kit.tsx'
import { projectsSectionMessages as messages } from './messages.ts'

/** Shown if a list of sessions couldn't be read, so that the user doesn't mistake it for an empty list. */
export function SessionsReadError({ reason, again }: { reason?: string; again: () => unknown }) {
  const { formatMessage } = useIntl()
  const [isReading, setReading] = useState(false)
  const retry = async () => {
    setReading(true)
    await again()
    setReading(false)
  }
  return (
    <div role="alert" className={sidebarHintClass}>
      <div className="flex items-center justify-between gap-2">
        {formatMessage(isReading ? messages.loadingSessions : messages.sessionsFailed)}
        <Button size="sm" disabled={isReading} onClick={retry}>
          {formatMessage(messages.retry)}
        </Button>
      </div>
      {reason && <p className="mt-1.5 wrap-anywhere">{reason}</p>}
    </div>
  )
}
