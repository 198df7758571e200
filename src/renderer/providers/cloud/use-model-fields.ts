import { type RefObject, useEffect, useRef } from 'react'
import { type IntlShape, useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { ModelFieldDef, ModelFieldSource } from '../../../shared/protocol/providers.ts'
import { getEngineClient } from '../../engine/connection/engine-connection.ts'
import { readOnce, tellOthers } from '../../engine/reads/reads.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { useDebouncedValue } from '../../foundation/kit/use-debounced-value.ts'
import { modelCustomFieldsMessages as messages } from './messages.ts'
import { type FieldValue, type FieldValues, fieldValues } from './model-fields.ts'

/** A model's id is typed letter by letter. */
const SETTLE_MS = 400

interface Listing {
  fields: readonly ModelFieldDef[]
  source: ModelFieldSource
  values: FieldValues
}

type Phase =
  { name: 'idle' } | { name: 'loading' } | { name: 'ready'; listing: Listing } | { name: 'error'; error: string }

const subjectOf = (providerId: string, modelId: string) => JSON.stringify([providerId, modelId])
const keyOf = (providerId: string, modelId: string) => ['model-fields', providerId, modelId] as const

/** By provider and model, about the values that are on their way. They are shown already. */
const saves = createBegun<void, FieldValues>({ isRepeatable: true })

/** Those that save what stands in the shown fields, by provider and model. */
const savedFirst = new Map<string, Set<RefObject<() => Promise<boolean>>>>()

async function readFields(providerId: string, modelId: string): Promise<Listing> {
  const { marlo } = await getEngineClient()
  const answer = await marlo.providersModelFieldsList_unstable({ providerId, modelId })
  return { ...answer, values: fieldValues(answer.values) }
}

/** The settings of one model of a provider, followed as the model changes. */
export function useModelFields(providerId: string, modelId: string) {
  const of = subjectOf(providerId, modelId)
  const isNamed = providerId !== '' && modelId !== ''
  const isTyped = useDebouncedValue(of, SETTLE_MS) === of
  const { data, error, take } = useRead(isNamed && isTyped ? keyOf(providerId, modelId) : null, () =>
    readFields(providerId, modelId),
  )
  const { formatMessage } = useIntl()
  const { begin, running, error: unsaved } = useBegun(saves, of)

  /** Answers whether it was stored. */
  const change = async (id: string, value: FieldValue | undefined) => {
    if (!data) return false
    const { [id]: _, ...others } = running?.about ?? data.values
    const wanted = value === undefined ? others : { ...others, [id]: value }
    // A newer change carries this one along.
    const end = await begin({
      about: wanted,
      work: async () => {
        const { marlo } = await getEngineClient()
        const answer = await marlo.providersModelFieldsSave_unstable({ providerId, modelId, values: wanted })
        take((known = data) => ({ ...known, values: fieldValues(answer.values) }))
        tellOthers(...keyOf(providerId, modelId))
      },
      failed: modelId,
      reason: (failure) => formatMessage(messages.saveFailed, { error: errorText(failure) }),
    })
    return end?.ok === true
  }

  const phase = (): Phase => {
    if (!isNamed) return { name: 'idle' }
    if (data) return { name: 'ready', listing: { ...data, values: running?.about ?? data.values } }
    return error === undefined ? { name: 'loading' } : { name: 'error', error: errorText(error) }
  }
  return {
    phase: phase(),
    isSaving: running !== undefined,
    saveError: unsaved === undefined ? undefined : errorText(unsaved),
    change,
  }
}

/**
 * Saves what stands in a field of this model before anything begins with it. `save` answers whether that is stored, and
 * fails with the reason when it is no value.
 */
export function useSavedFirst(providerId: string, modelId: string, save: () => Promise<boolean>) {
  const of = subjectOf(providerId, modelId)
  const newest = useRef(save)
  newest.current = save
  useEffect(() => {
    const others = savedFirst.get(of) ?? new Set()
    savedFirst.set(of, others.add(newest))
    return () => void others.delete(newest)
  }, [of])
}

/**
 * The values that are shown for a model, once they are read and saved: for what begins with them. It fails with the
 * reason, and with that of a save which has failed already: whoever asks again has read it.
 */
export async function settledModelFields(
  providerId: string,
  modelId: string,
  { formatMessage }: IntlShape,
): Promise<FieldValues> {
  const of = subjectOf(providerId, modelId)
  for (const { current: save } of savedFirst.get(of) ?? []) if (!(await save())) break
  const saved = await saves.ended(of)
  if (saved && !saved.ok) {
    saves.forget(of)
    throw new Error(formatMessage(messages.unsaved, { error: errorText(saved.error) }))
  }
  try {
    return (await readOnce(keyOf(providerId, modelId), () => readFields(providerId, modelId))).values
  } catch (error) {
    throw new Error(formatMessage(messages.loadFailed, { error: errorText(error) }))
  }
}
