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

/** An empty answer would read as limits of zero. */
function withFields(report: ResourcesReport): ResourcesReport {
  if (!report.fields?.length) throw new Error('The engine did not report its limits.')
  return report
}

export const readResources = (options: JobChoice & { fieldsOnly?: boolean } = {}): Promise<ResourcesReport> =>
  answerInTime(askEngine('_marlo/unstable/resources/get', options)).then(withFields)

/** The value null asks for the field's default. */
export const writeResourceSetting = (key: ResourceKey, value: unknown, job: JobChoice = {}): Promise<ResourcesReport> =>
  answerInTime(askEngine('_marlo/unstable/resources/set', { key, value, ...job })).then(withFields)
