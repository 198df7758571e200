import { useEffect } from 'react'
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

/** What stands in a field and is no value, in words, by provider and model. */
const mistakes = new Map<string, ReadonlySet<string>>()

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

/** Notes what stands in a field of this model and is no value, as long as it stands there. */
export function useMistake(providerId: string, modelId: string, mistake: string | undefined) {
  const of = subjectOf(providerId, modelId)
  useEffect(() => {
    if (mistake === undefined) return
    mistakes.set(of, new Set(mistakes.get(of)).add(mistake))
    return () => {
      const others = new Set(mistakes.get(of))
      others.delete(mistake)
      mistakes.set(of, others)
    }
  }, [of, mistake])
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
  const saved = await saves.ended(of)
  if (saved && !saved.ok) {
    saves.forget(of)
    throw new Error(formatMessage(messages.unsaved, { error: errorText(saved.error) }))
  }
  const [mistake] = mistakes.get(of) ?? []
  if (mistake !== undefined) throw new Error(mistake)
  try {
    return (await readOnce(keyOf(providerId, modelId), () => readFields(providerId, modelId))).values
  } catch (error) {
    throw new Error(formatMessage(messages.loadFailed, { error: errorText(error) }))
  }
}
