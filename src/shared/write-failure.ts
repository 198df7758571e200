const READ_ONLY = 'it or its folder is read-only'
const REASONS: Record<string, string> = {
  EACCES: READ_ONLY,
  EPERM: READ_ONLY,
  EROFS: READ_ONLY,
  ENOSPC: 'the disk is full',
  EDQUOT: 'the disk is full',
}

/** A failed write as a sentence, where it is one that the person can do something about. */
export function writeFailure(path: string, error: unknown): unknown {
  const reason = REASONS[(error as { code?: string } | null)?.code ?? '']
  return reason ? new Error(`${path} cannot be written: ${reason}.`, { cause: error }) : error
}
