import { useIntl } from 'react-intl'
import { Button } from '../../../foundation/kit/button.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { fontWeight, radii, surfaces, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { createDraftStore } from '../../../foundation/navigation/unsaved-work.ts'
import { useDraftText } from '../../../foundation/navigation/use-draft-text.ts'
import { leverSettingsMessages as messages } from './messages.ts'

const unsentReasons = createDraftStore<string>()

/** Asks the user why they are turning the barrier off, because jobs can write anywhere without it. */
export function BarrierReasonForm({
  turnOff,
  close,
}: {
  turnOff: (reason: string) => Promise<boolean>
  close: () => void
}) {
  const { formatMessage } = useIntl()
  const { text: reason, type, forget } = useDraftText(unsentReasons, 'barrier')
  const title = formatMessage(messages.reasonTitle)
  return (
    <fieldset
      aria-label={title}
      data-testid="supervisor-barrier-reason"
      className={cn('flex w-full min-w-0 flex-col gap-2.5 p-3', surfaces.inset, radii.control)}
    >
      <div className="flex flex-col gap-0.5">
        <p className={cn(typeScale.body, fontWeight.semibold)}>{title}</p>
        <p className={typeScale.meta}>{formatMessage(messages.reasonBody)}</p>
      </div>
      <Input autoFocus aria-label={title} value={reason} onChange={({ target }) => type(target.value)} />
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="ghost" onClick={close}>
          {formatMessage(messages.cancel)}
        </Button>
        <Button
          wrap
          variant="destructive"
          disabled={!reason.trim()}
          onClick={async () => {
            if (!(await turnOff(reason.trim()))) return
            forget(reason)
            close()
          }}
        >
          {formatMessage(messages.reasonConfirm)}
        </Button>
      </div>
    </fieldset>
  )
}
