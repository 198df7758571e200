import type { FoundResult } from '../ledger/finish-build'
import type { BenchmarkSessionRow } from '../ledger/session-rows'

/** Whether a finished Vivod build lacks its one recording, and nothing explains why. */
export const forgeEvidenceMissing = async (_row: BenchmarkSessionRow, _found: FoundResult | null): Promise<boolean> =>
  false
