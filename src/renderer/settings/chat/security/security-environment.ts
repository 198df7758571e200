import type { AppConfig } from '../../../../shared/app-config.ts'
import { isRecord } from '../../../../shared/is-record.ts'
import { tryParseJson } from '../../../../shared/parse-json.ts'

/** Settings that an organization has fixed for its users. If a `…Pin` value is undefined, the user can decide. */
export interface SecurityEnvironment {
  promptPin: boolean | undefined
  commandPin: boolean | undefined
  promptModels: string[]
  hasCommandModel: boolean
}

const parsePinnedValue = (text: string | undefined) =>
  text === 'true' || text === 'false' ? text === 'true' : undefined

export function parseSecurityEnvironment(appConfig: Partial<AppConfig>): SecurityEnvironment {
  const mapping = tryParseJson(appConfig.SECURITY_ML_MODEL_MAPPING ?? '')
  const modelsOf = (type: string) =>
    Object.entries(isRecord(mapping) ? mapping : {}).flatMap(([name, model]) =>
      isRecord(model) && model.model_type === type ? [name] : [],
    )
  return {
    promptPin: parsePinnedValue(appConfig.SECURITY_PROMPT_ENABLED_OVERRIDE),
    commandPin: parsePinnedValue(appConfig.SECURITY_COMMAND_CLASSIFIER_ENABLED_OVERRIDE),
    promptModels: modelsOf('prompt'),
    hasCommandModel: modelsOf('command').length > 0,
  }
}
