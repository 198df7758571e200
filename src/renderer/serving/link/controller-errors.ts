import { isRecord } from '../../../shared/is-record.ts'

const dataOf = (error: unknown) => (isRecord(error) ? error.data : undefined)

function refusalOf(error: unknown): Record<string, unknown> {
  const data = dataOf(error)
  return isRecord(data) && isRecord(data.error) ? data.error : {}
}

const isRefusal = (status: number, code: string) => (error: unknown) =>
  refusalOf(error).status === status && refusalOf(error).code === code

/** Whether a call failed because the work has changed on its Mac since the page read it. */
export const isStaleRevisionError = isRefusal(409, 'stale_revision')

/** Whether a call failed because its cursor or page token is no longer valid. The work then has to be opened again. */
export const isSnapshotRequiredError = isRefusal(410, 'snapshot_required')

export function controllerErrorText(error: unknown): string {
  const data = dataOf(error)
  const said = [data, refusalOf(error).message, isRecord(data) && data.message].find((text) => typeof text === 'string')
  return said ?? (error instanceof Error ? error.message : 'The owner Mac could not be reached.')
}
