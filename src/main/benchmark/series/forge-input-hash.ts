import type { CloudChoice } from '../../../shared/benchmark/live-run'
import type { ModelFields } from '../../../shared/benchmark/model-fields'
import type { MaterialisedProvider } from './provider-snapshot'

/** Over all that both builds of a series must have in common. It is taken anew before each of them. */
export async function forgeInputHash(
  _choice: CloudChoice,
  _modelFields: ModelFields,
  _provider: MaterialisedProvider,
): Promise<string> {
  throw new Error('This part of Vesk is not available yet.')
}
