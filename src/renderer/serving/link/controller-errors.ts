import { isRecord } from '../../../shared/is-record.ts'

const errorData = (error: unknown) => (isRecord(error) ? error.data : undefined)

function readRefusal(error: unknown): Record<string, unknown> {
  const data = errorData(error)
  return isRecord(data) && isRecord(data.error) ? data.error : {}
}

const createRefusalCheck = (status: number, code: string) => (error: unknown) =>
  readRefusal(error).status === status && readRefusal(error).code === code

/** Whether a call failed because the work has changed on its Mac since the page read it. */
export const isStaleRevisionError = createRefusalCheck(409, 'stale_revision')

/** Whether a call failed because its cursor or page token is no longer valid. The work then has to be opened again. */
export const isSnapshotRequiredError = createRefusalCheck(410, 'snapshot_required')

export function controllerErrorText(error: unknown): string {
  const data = errorData(error)
  const said = [data, readRefusal(error).message, isRecord(data) && data.message].find(
    (text) => typeof text === 'string',
  )
  return said ?? (error instanceof Error ? error.message : 'The owner Mac could not be reached.')
}
