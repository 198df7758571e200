import type { CustomProviderDetails } from '../../../shared/protocol/providers.ts'
import type { CustomProviderForm } from '../../engine/providers/custom-provider.ts'
import type { HeaderRow } from '../custom-provider/custom-headers.ts'

/** What the dialog of an endpoint holds. */
export interface EndpointFields {
  name: string
  baseUrl: string
  /** Requests go out without a key, and a stored one is deleted. */
  needsNoKey: boolean
  isKeySaved: boolean
  headers: readonly HeaderRow[]
}

/** What the dialog does not show of an endpoint stays as it is. An empty key keeps the one that is stored. */
export const endpointRequest = (
  fields: EndpointFields,
  config: CustomProviderDetails | undefined,
  models: readonly string[],
  key: string,
): CustomProviderForm => ({
  engine: config?.engine ?? 'openai_compatible',
  display_name: fields.name.trim(),
  api_url: fields.baseUrl.trim(),
  api_key: key,
  models: [...models],
  headers: Object.fromEntries(
    fields.headers.filter(({ name }) => name.trim()).map(({ name, value }) => [name.trim(), value.trim()]),
  ),
  requires_auth: !fields.needsNoKey && (key !== '' || fields.isKeySaved),
  supports_streaming: config?.supportsStreaming,
  base_path: config?.basePath,
  catalog_provider_id: config?.catalogProviderId,
  preserves_thinking: config?.preservesThinking,
})

/** The model that answers from now on leads the list. */
export const modelFirst = (model: string, models: readonly string[]): [string, ...string[]] => [
  model,
  ...models.filter((other) => other !== model),
]
