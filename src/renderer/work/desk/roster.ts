import type { VevevRosterRow } from '../../../shared/agent-desk/desk-records.ts'
import { errorText } from '../../../shared/error-text.ts'
import { createPolledStore } from '../../stores/polled-store.ts'
import { usePolledSnapshot } from '../../stores/use-polled-snapshot.ts'

/** One for the window: its page and its sidebar list the same desks. */
const roster = createPolledStore(() => window.desktopBridge.vevevWorkList(), { what: 'the list of agents' })

const NO_ROWS: readonly VevevRosterRow[] = []

export const refreshRoster = () => roster.refresh()

export interface VevevRoster {
  rows: readonly VevevRosterRow[]
  /** Whether the first answer has come, or has failed to */
  loaded: boolean
  error: string | null
}

/** The desks on the roster, kept fresh while they are shown. */
export function useVevevRoster(intervalMs = 5000): VevevRoster {
  const { last = NO_ROWS, failed, error, reads } = usePolledSnapshot(roster, { intervalMs })!
  return { rows: last, loaded: reads > 0, error: failed ? errorText(error) : null }
}
