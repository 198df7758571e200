import type { ResourceKey } from '../../../../shared/memory/resource-fields.ts'
import type { ResourcesReport } from '../../../../shared/protocol/resources.ts'
import { askEngine } from '../../../engine/extension-client/ask-engine.ts'
import { answerInTime } from '../../../stores/answer-in-time.ts'

/** The job for which each Mac is judged. */
export interface JobChoice {
  needGb?: number
  /** It needs a Mac to itself. */
  locking?: boolean
}

export const readResources = (options: JobChoice & { fieldsOnly?: boolean } = {}): Promise<ResourcesReport> =>
  answerInTime(askEngine('_marlo/unstable/resources/get', options))

/** The value null asks for the field's default. */
export const writeResourceSetting = (key: ResourceKey, value: unknown, job: JobChoice = {}): Promise<ResourcesReport> =>
  answerInTime(askEngine('_marlo/unstable/resources/set', { key, value, ...job }))
