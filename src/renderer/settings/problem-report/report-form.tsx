import Mail from 'lucide-react/icons/mail'
import Send from 'lucide-react/icons/send'
import { type ReactNode, type Ref, useId, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import {
  MAX_DESCRIPTION_CHARACTERS,
  MIN_DESCRIPTION_CHARACTERS,
  validateProblemReport,
} from '../../../shared/problem-report.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Checkbox } from '../../foundation/kit/checkbox.tsx'
import { DialogFooter } from '../../foundation/kit/dialog.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { LoadingLine } from '../../foundation/kit/spinner.tsx'
import { useIsMounted } from '../../foundation/kit/use-is-mounted.ts'
import { fontWeight, radii, surfaces, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { textareaClass } from '../../foundation/look/field-classes.ts'
import { useUnsavedWork } from '../../foundation/navigation/unsaved-work.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { CommunityButton } from './community-button.tsx'
import { reportProblemMessages as messages } from './messages.ts'
import { problemReportMailto } from './report-text.ts'
import { useSystemDetails } from './use-system-details.ts'

export type ReportOutcome = { by: 'sent'; email: string } | { by: 'mailed' }

/** Removes the period at the end of a reason, because the sentence around it has its own. */
const dropFullStop = (reason: string) => reason.replace(/\.$/, '')

export function ReportForm({
  sessionId,
  descriptionRef,
  onEnd,
}: {
  sessionId?: string
  descriptionRef: Ref<HTMLTextAreaElement>
  onEnd: (end: ReportOutcome) => void
}) {
  const { formatMessage } = useIntl()
  const id = useId()
  const isOpen = useIsMounted()
  const [description, setDescription] = useState('')
  const [email, setEmail] = useState('')
  useUnsavedWork(() => description.trim() !== '')
  const [problem, setProblem] = useState<string>()
  const { isTicked, details, tick, attachment } = useSystemDetails(sessionId)
  const isReading = isTicked && details.is === 'loading'

  function isFitTo(purpose: 'send' | 'mail') {
    const refusal = validateProblemReport({ description, email }, purpose)
    const sentences = {
      'description-short': formatMessage(messages.descriptionShort, { min: MIN_DESCRIPTION_CHARACTERS }),
      'description-long': formatMessage(messages.descriptionLong, { max: MAX_DESCRIPTION_CHARACTERS }),
      'email-missing': formatMessage(messages.emailMissing),
      'email-invalid': formatMessage(messages.emailInvalid),
    }
    setProblem(refusal && sentences[refusal])
    return !refusal
  }

  async function send() {
    if (!isFitTo('send')) return
    const { sendProblemReport, getVersion } = window.desktopBridge
    const outcome = await sendProblemReport({ description, email, attachment, desktopVersion: getVersion() })
    if (outcome.ok) return onEnd({ by: 'sent', email: email.trim() })
    const status = outcome.reason === 'http' && outcome.status ? ` (HTTP ${outcome.status})` : ''
    const reason = dropFullStop(outcome.message) + status
    if (isOpen.current) setProblem(formatMessage(messages.sendFailed, { reason }))
    else toastError(formatMessage(messages.notSent), `${reason}.`)
  }

  async function mail() {
    if (!isFitTo('mail')) return
    try {
      await window.desktopBridge.openExternal(problemReportMailto(description, email, attachment))
      onEnd({ by: 'mailed' })
    } catch (error) {
      setProblem(formatMessage(messages.mailFailed, { reason: dropFullStop(errorText(error)) }))
    }
  }

  return (
    <>
      <div className="-mx-6 -my-1 flex min-h-0 flex-col gap-4 overflow-y-auto px-6 py-1">
        <ReportField
          id={`${id}what`}
          label={formatMessage(messages.whatWentWrong)}
          hint={formatMessage(messages.whatWentWrongHint)}
        >
          {(control) => (
            <textarea
              {...control}
              ref={descriptionRef}
              rows={5}
              maxLength={MAX_DESCRIPTION_CHARACTERS}
              className={textareaClass}
              value={description}
              onChange={({ target }) => setDescription(target.value)}
            />
          )}
        </ReportField>
        <ReportField id={`${id}email`} label={formatMessage(messages.email)} hint={formatMessage(messages.emailHint)}>
          {(control) => (
            <Input
              {...control}
              type="email"
              autoComplete="email"
              value={email}
              onChange={({ target }) => setEmail(target.value)}
            />
          )}
        </ReportField>
        <Checkbox
          testId="report-problem-attach"
          label={formatMessage(messages.attach)}
          description={formatMessage(messages.attachHint)}
          checked={isTicked}
          onChange={tick}
        />
        {isTicked && (
          <div
            data-testid="report-problem-preview"
            className={cn('flex flex-col gap-1.5 p-3', surfaces.inset, radii.control)}
          >
            <p className={cn('text-qv-meta text-qv-ink-2', fontWeight.medium)}>
              {formatMessage(messages.previewTitle)}
            </p>
            {attachment ? (
              <pre
                data-testid="report-problem-preview-text"
                className={cn('whitespace-pre-wrap wrap-anywhere', typeScale.mono)}
              >
                {attachment}
              </pre>
            ) : (
              <LoadingLine>{formatMessage(messages.previewLoading)}</LoadingLine>
            )}
          </div>
        )}
        {details.is === 'failed' && (
          <ErrorLine>{formatMessage(messages.previewFailed, { error: dropFullStop(details.error) })}</ErrorLine>
        )}
      </div>
      {problem && <ErrorLine data-testid="report-problem-error">{problem}</ErrorLine>}
      <DialogFooter>
        <CommunityButton />
        <div className="flex flex-wrap justify-end gap-2">
          <Button icon={<Mail />} disabled={isReading} onClick={mail}>
            {formatMessage(messages.useMailApp)}
          </Button>
          <Button variant="primary" icon={<Send />} disabled={isReading} onClick={send}>
            {formatMessage(messages.send)}
          </Button>
        </div>
      </DialogFooter>
    </>
  )
}

function ReportField({
  id,
  label,
  hint,
  children,
}: {
  id: string
  label: string
  hint: string
  children: (control: { id: string; 'aria-describedby': string }) => ReactNode
}) {
  return (
    <div className="flex flex-col">
      <label htmlFor={id} className={fontWeight.medium}>
        {label}
      </label>
      <p id={`${id}-hint`} className={cn('mb-1.5', typeScale.meta)}>
        {hint}
      </p>
      {children({ id, 'aria-describedby': `${id}-hint` })}
    </div>
  )
}
