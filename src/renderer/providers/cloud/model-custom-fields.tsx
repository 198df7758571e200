import ChevronDown from 'lucide-react/icons/chevron-down'
import { useEffect, useEffectEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { ModelFieldDef, ModelFieldSource } from '../../../shared/protocol/providers.ts'
import { getEngineClient } from '../../engine/connection/engine-connection.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Disclosure } from '../../foundation/kit/disclosure.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../foundation/kit/dropdown-menu.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { Segmented } from '../../foundation/kit/segmented.tsx'
import { SettingNoticeRow } from '../../foundation/kit/setting-row.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { useDebouncedValue } from '../../foundation/kit/use-debounced-value.ts'
import { fontWeight, surfaces, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { modelCustomFieldsMessages as messages } from './messages.ts'
import {
  committedNumber,
  type FieldValue,
  type FieldValues,
  fieldValues,
  type NumberKind,
  type NumberProblem,
} from './model-fields.ts'

/** A model's id is typed letter by letter. */
const SETTLE_MS = 400
const MOST_SEGMENTS = 5

interface Listing {
  fields: readonly ModelFieldDef[]
  source: ModelFieldSource
  values: FieldValues
}

type Phase =
  { name: 'idle' } | { name: 'loading' } | { name: 'ready'; listing: Listing } | { name: 'error'; error: string }

const NO_VALUES: FieldValues = {}

/** By provider and model, about the values that are on their way. They are shown already, and told once they are saved. */
const saves = createBegun<void, FieldValues>({ isRepeatable: true })

async function readFields(providerId: string, modelId: string): Promise<Listing> {
  const { marlo } = await getEngineClient()
  const answer = await marlo.providersModelFieldsList_unstable({ providerId, modelId })
  return { ...answer, values: fieldValues(answer.values) }
}

/** The settings of one model of a provider, followed as the model changes. */
function useModelFields(
  providerId: string,
  modelId: string,
  onValuesChange: ((values: FieldValues) => void) | undefined,
) {
  const of = JSON.stringify([providerId, modelId])
  const isNamed = providerId !== '' && modelId !== ''
  const isTyped = useDebouncedValue(of, SETTLE_MS) === of
  const { data, error, take } = useRead(isNamed && isTyped ? ['model-fields', providerId, modelId] : null, () =>
    readFields(providerId, modelId),
  )
  const { formatMessage } = useIntl()
  const { begin, running, error: unsaved } = useBegun(saves, of)

  const tell = useEffectEvent((values: FieldValues) => onValuesChange?.(values))
  const values = data?.values ?? NO_VALUES
  // Until those of another model are read there are none: a run that begins meanwhile must not take the earlier ones.
  useEffect(() => tell(values), [values])

  const change = async (id: string, value: FieldValue | undefined) => {
    if (!data) return
    const { [id]: _, ...others } = running?.about ?? values
    const wanted = value === undefined ? others : { ...others, [id]: value }
    // A newer change carries this one along.
    await begin({
      about: wanted,
      work: async () => {
        const { marlo } = await getEngineClient()
        const answer = await marlo.providersModelFieldsSave_unstable({ providerId, modelId, values: wanted })
        take((known = data) => ({ ...known, values: fieldValues(answer.values) }))
      },
      failed: modelId,
      reason: (failure) => formatMessage(messages.saveFailed, { error: errorText(failure) }),
    })
  }

  const phase = (): Phase => {
    if (!isNamed) return { name: 'idle' }
    if (data) return { name: 'ready', listing: { ...data, values: running?.about ?? values } }
    return error === undefined ? { name: 'loading' } : { name: 'error', error: errorText(error) }
  }
  return {
    phase: phase(),
    isSaving: running !== undefined,
    saveError: unsaved === undefined ? undefined : errorText(unsaved),
    change,
  }
}

/** The settings that a provider lets one choose for a model, saved as they are changed. */
export function ModelCustomFields({
  providerId,
  modelId: givenId,
  disabled = false,
  pinned = {},
  explainAbsence = false,
  onValuesChange,
}: {
  providerId: string
  modelId: string
  disabled?: boolean
  /** What a run has fixed, with the reason, by the ids of the fields. */
  pinned?: Readonly<Record<string, string>>
  /** Says so when there is nothing to set. */
  explainAbsence?: boolean
  onValuesChange?: (values: FieldValues) => void
}) {
  const { formatMessage } = useIntl()
  const modelId = givenId.trim()
  const { phase, isSaving, saveError, change } = useModelFields(providerId, modelId, onValuesChange)

  if (phase.name === 'idle')
    return explainAbsence && providerId ? (
      <SettingNoticeRow testId="model-custom-fields-awaiting">{formatMessage(messages.awaitingModel)}</SettingNoticeRow>
    ) : null
  if (phase.name === 'loading')
    return (
      <p
        role="status"
        data-testid="model-custom-fields-loading"
        className={cn('flex items-center gap-2', typeScale.meta)}
      >
        <Spinner />
        {formatMessage(messages.loading)}
      </p>
    )
  if (phase.name === 'error')
    return (
      <ErrorLine data-testid="model-custom-fields-error">
        {formatMessage(messages.loadFailed, { error: phase.error })}
      </ErrorLine>
    )

  const { fields, source, values } = phase.listing
  if (source === 'unlisted_model')
    return (
      <SettingNoticeRow testId="model-custom-fields-unlisted">
        {formatMessage(messages.unlisted, { model: modelId })}
      </SettingNoticeRow>
    )
  if (fields.length === 0)
    return explainAbsence ? (
      <SettingNoticeRow testId="model-custom-fields-none">
        {formatMessage(messages.noFields, { provider: providerId, model: modelId })}
      </SettingNoticeRow>
    ) : null

  const row = (field: ModelFieldDef) => {
    const { id, kind } = field
    const control = { field, value: values[id], disabled, onChange: (value?: FieldValue) => void change(id, value) }
    const note = pinned[id]
    return (
      <div key={id} data-testid={`model-field-row-${id}`} className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <div className="min-w-40 flex-1">
          <p className={fontWeight.medium}>{field.label}</p>
          {note === undefined && field.description && <p className={typeScale.meta}>{field.description}</p>}
        </div>
        {note !== undefined ? (
          <p data-testid={`model-field-${id}-pinned`} className={typeScale.meta}>
            {formatMessage(messages.pinned, { note })}
          </p>
        ) : kind.type === 'select' ? (
          <SelectField {...control} options={kind.options} />
        ) : (
          <NumberField {...control} kind={kind} />
        )}
      </div>
    )
  }
  const numbers = fields.filter(({ kind }) => kind.type === 'number')
  return (
    <section data-testid="model-custom-fields" className="flex flex-col gap-3">
      <div>
        <h3 className={cn('flex items-center gap-2', typeScale.h2, fontWeight.semibold)}>
          {formatMessage(messages.heading)}
          {isSaving && <span className={cn('font-normal', typeScale.meta)}>{formatMessage(messages.saving)}</span>}
        </h3>
        <p className={typeScale.meta}>{formatMessage(messages.scope)}</p>
      </div>
      {fields.filter(({ kind }) => kind.type === 'select').map(row)}
      {numbers.length > 0 && (
        <Disclosure
          variant="plain"
          testId="model-custom-fields-sampling"
          title={formatMessage(messages.sampling, { count: numbers.length })}
        >
          <div className="flex flex-col gap-3 pl-7">{numbers.map(row)}</div>
        </Disclosure>
      )}
      {saveError !== undefined && (
        <ErrorLine data-testid="model-custom-fields-save-error">
          {formatMessage(messages.saveFailed, { error: saveError })}
        </ErrorLine>
      )}
    </section>
  )
}

interface FieldProps {
  field: ModelFieldDef
  value: FieldValue | undefined
  disabled: boolean
  /** Without a value the model's own default counts. */
  onChange: (value?: FieldValue) => void
}

const hasDefault = (value: unknown) => value !== undefined && value !== null && value !== ''

function SelectField({ field, value, disabled, onChange, options }: FieldProps & { options: readonly string[] }) {
  const { formatMessage } = useIntl()
  const { id, label, modelDefault } = field
  const testId = `model-field-${id}`
  const choices = [
    {
      value: '',
      label: hasDefault(modelDefault)
        ? formatMessage(messages.modelDefault, { value: String(modelDefault) })
        : formatMessage(messages.default),
      testId: `${testId}-default`,
    },
    ...options.map((option) => ({ value: option, label: option, testId: `${testId}-${option}` })),
  ]
  const current = typeof value === 'string' ? value : ''
  const choose = (next: string) => onChange(next || undefined)
  if (choices.length <= MOST_SEGMENTS)
    return (
      <Segmented size="sm" aria-label={label} options={choices} value={current} onChange={choose} disabled={disabled} />
    )
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button size="sm" data-testid={`${testId}-trigger`} aria-label={label} disabled={disabled}>
          {choices.find((choice) => choice.value === current)?.label ?? current}
          <ChevronDown aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {choices.map((choice) => (
          <DropdownMenuItem
            key={choice.value}
            data-testid={choice.testId}
            onSelect={() => choose(choice.value)}
            className={choice.value === current ? surfaces.selected : undefined}
          >
            {choice.label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function NumberField({ field, value, disabled, onChange, kind }: FieldProps & { kind: NumberKind }) {
  const { formatMessage } = useIntl()
  const saved = typeof value === 'number' ? String(value) : ''
  const [text, setText] = useState(saved)
  const [seen, setSeen] = useState(saved)
  const [problem, setProblem] = useState<NumberProblem>()
  if (saved !== seen) {
    setSeen(saved)
    setText(saved)
  }

  const commit = () => {
    const result = committedNumber(text, kind)
    setProblem('problem' in result ? result.problem : undefined)
    if ('value' in result && String(result.value ?? '') !== saved) onChange(result.value)
  }
  const words = () => {
    if (problem === 'below') return formatMessage(messages.below, { min: String(kind.min) })
    if (problem === 'above') return formatMessage(messages.above, { max: String(kind.max) })
    return formatMessage(problem === 'notWhole' ? messages.notWhole : messages.notANumber)
  }

  return (
    <div className="flex items-center gap-2">
      {problem && (
        <span role="alert" className="text-qv-meta text-qv-err">
          {words()}
        </span>
      )}
      <Input
        data-testid={`model-field-${field.id}`}
        aria-label={field.label}
        aria-invalid={problem !== undefined || undefined}
        inputMode="decimal"
        value={text}
        disabled={disabled}
        placeholder={
          hasDefault(field.modelDefault) ? String(field.modelDefault) : formatMessage(messages.numberPlaceholder)
        }
        onChange={({ target }) => setText(target.value)}
        onBlur={commit}
        onKeyDown={(event) => event.key === 'Enter' && commit()}
        className={cn('w-24', problem && 'border-qv-err-solid')}
      />
    </div>
  )
}
