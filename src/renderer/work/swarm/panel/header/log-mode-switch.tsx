import { Segmented } from '../../../../foundation/kit/segmented.tsx'
import { SWARM_LOG_MODES, type SwarmLogMode } from '../../run/log-mode.ts'

const labels: Record<SwarmLogMode, string> = { compact: 'Compact', verbose: 'Verbose', developer: 'Developer' }
const options = SWARM_LOG_MODES.map((value) => ({ value, label: labels[value] }))

export const LogModeSwitch = ({ mode, onChange }: { mode: SwarmLogMode; onChange: (mode: SwarmLogMode) => void }) => (
  <Segmented aria-label="Run detail" size="sm" options={options} value={mode} onChange={onChange} />
)
