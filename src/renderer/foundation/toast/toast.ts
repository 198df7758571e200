import { toast } from 'sonner'
import type { ExtensionResult } from '../../../shared/protocol/acp.ts'

/** A notice about something that failed. `traceback` is offered for copying. */
export function toastError(title: string, message?: string, _traceback?: string) {
  toast.error(title, { description: message })
}

/** Says which extensions of a session could not be loaded. */
export function showExtensionLoadResults(results: readonly ExtensionResult[]) {
  for (const { name, success, error } of results) if (!success) toastError(name, error ?? 'Unknown error')
}
