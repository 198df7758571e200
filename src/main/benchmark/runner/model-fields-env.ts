import type { ModelFields } from '../../../shared/benchmark/model-fields.ts'

/** How the engine is told what goes with every request of the one model. */
export const modelFieldsEnv = (provider: string, model: string, sent: ModelFields['sent']) => ({
  MARLO_MODEL_FIELDS: JSON.stringify(Object.keys(sent).length > 0 ? { [provider]: { [model]: sent } } : {}),
})
