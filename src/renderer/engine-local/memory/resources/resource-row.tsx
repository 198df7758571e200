import { type ReactNode, useId, useState } from 'react'
import { useIntl } from 'react-intl'
import type { MessageDescriptor } from '../../../../i18n/define-messages.ts'
import {
  coerceResourceValue,
  type ResourceKey,
  type TypedResourceKey,
} from '../../../../shared/memory/resource-fields.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { ErrorLine } from '../../../foundation/kit/error-line.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { fontWeight, tabularNums, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { useUnsavedWork } from '../../../foundation/navigation/unsaved-work.ts'
import { resourcesMessages as messages } from './messages.ts'
import { checkResourceInput, resourceField, resourceText } from './resource-rules.ts'
import type { Resources } from './use-resources.ts'

export function ResourceGroup({ name, title, children }: { name: string; title: string; children: ReactNode }) {
  return (
    <section data-testid={`resources-group-${name}`} className="flex flex-col gap-3 border-t border-qv-border p-4">
      <h3 className={cn(typeScale.zone, fontWeight.semibold)}>{title}</h3>
      {children}
    </section>
  )
}

const sources: Record<string, MessageDescriptor> = {
  'node-limits.json': messages.sourceFile,
  'fleet.json': messages.sourceFleet,
}

/** Where a field's value comes from, and the way back to its default. */
function ResourceFieldStatus({ field: key, label, of }: { field: ResourceKey; label: string; of: Resources }) {
  const { formatMessage } = useIntl()
  const field = resourceField(of.report, key)
  if (!field) return null
  const { source, problem } = field
  const sourceWords: MessageDescriptor = sources[source] ?? messages.sourceDefault
  return (
    <div
      data-testid={`resources-row-${key}-status`}
      className="flex min-h-8 flex-wrap items-center gap-x-1 @[44rem]:justify-end"
    >
      <span data-testid={`resources-source-${key}`} className={typeScale.meta}>
        {formatMessage(sourceWords)}
      </span>
      {(source === 'node-limits.json' || problem) && (
        <Button
          size="sm"
          variant="ghost"
          className="-my-1.5 px-1.5 text-qv-accent-text @[44rem]:-mr-1.5"
          data-testid={`resources-default-${key}`}
          aria-label={label}
          disabled={of.isSaving}
          onClick={() => of.write(key, null)}
        >
          {formatMessage(messages.useDefault)}
        </Button>
      )}
      {problem && (
        <p
          data-testid={`resources-problem-${key}`}
          className={cn('w-full wrap-anywhere', typeScale.meta, toneText.warn)}
        >
          {formatMessage(source === 'default' ? messages.problem : messages.problemRead, { reason: problem })}
        </p>
      )}
    </div>
  )
}

export function ResourceRow({
  field,
  label,
  hint,
  of,
  children,
}: {
  field: ResourceKey
  label: string
  hint?: string
  of: Resources
  children: ReactNode
}) {
  const testId = `resources-row-${field}`
  return (
    <div data-testid={testId} className="grid gap-x-8 gap-y-1.5 @[44rem]:grid-cols-[minmax(0,1fr)_23rem]">
      <div className="flex flex-col gap-0.5">
        <span className={cn(typeScale.body, fontWeight.medium)}>{label}</span>
        {hint && <p className={cn('max-w-[80ch]', typeScale.meta)}>{hint}</p>}
      </div>
      <div
        data-testid={`${testId}-trail`}
        className="flex flex-wrap content-start items-start gap-x-3 @[44rem]:flex-row-reverse @[44rem]:text-right"
      >
        <div
          data-testid={`${testId}-control`}
          className="flex min-h-8 flex-wrap items-center gap-x-3 gap-y-1 @[44rem]:justify-end"
        >
          {children}
        </div>
        <ResourceFieldStatus field={field} label={label} of={of} />
      </div>
    </div>
  )
}

/** Keeps what was typed until a report brings another value. */
export function ResourceFieldInput({ field, label, of }: { field: TypedResourceKey; label: string; of: Resources }) {
  const intl = useIntl()
  const id = useId()
  const stored = resourceText(of.report, field)
  const [{ over, text }, setEdit] = useState({ over: stored, text: stored })
  const [message, setMessage] = useState<string>()
  if (over !== stored) setEdit({ over: stored, text: stored })

  const commit = async () => {
    const isUnchanged = text.trim() === stored && !resourceField(of.report, field)?.problem
    const fault = isUnchanged ? undefined : checkResourceInput(intl, field, text)
    setMessage(fault)
    return isUnchanged || (!fault && of.write(field, coerceResourceValue(field, text)))
  }
  useUnsavedWork(() => text.trim() !== stored, { save: commit })

  return (
    <>
      {/* Read-only while a write runs: disabled, it would lose the focus that Tab has just given it. */}
      <Input
        data-testid={`resources-input-${field}`}
        aria-label={label}
        aria-invalid={message !== undefined}
        aria-describedby={message && id}
        inputMode="decimal"
        className={cn('text-right aria-invalid:border-qv-err', field === 'night_hours' ? 'w-36' : 'w-28', tabularNums)}
        value={text}
        readOnly={of.isSaving}
        onChange={(event) => setEdit({ over, text: event.target.value })}
        onBlur={() => of.isSaving || commit()}
        onKeyDown={(event) => event.key === 'Enter' && !of.isSaving && commit()}
      />
      {message && (
        <ErrorLine id={id} data-testid={`resources-bad-${field}`} className="w-full">
          {message}
        </ErrorLine>
      )}
    </>
  )
}
