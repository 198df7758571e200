import { SWARM_BUILD_MODEL } from '../../../../engine/providers/provider-names.ts'
import { useRead } from '../../../../engine/reads/use-read.ts'
import { readSamplingDefaults, saveSamplingDefaults } from './sampling-defaults.ts'
import { SamplingKnobs } from './sampling-knobs.tsx'
import { hasSamplingValue, type SwarmSampling, sanitizeSwarmSampling } from './swarm-sampling.ts'

/** A file that cannot be written leaves the run with its models' own values. */
const write = (folder: string, sampling: SwarmSampling) =>
  void window.desktopBridge.swarmSetSampling(folder, sampling).catch(() => false)

/** A folder without values, in which nothing is built, begins with the person's own defaults. */
async function readSampling(folder: string, active: boolean): Promise<SwarmSampling> {
  const stored = sanitizeSwarmSampling(await window.desktopBridge.swarmGetSampling(folder).catch(() => null))
  if (active || hasSamplingValue(stored)) return stored
  const defaults = readSamplingDefaults()
  if (hasSamplingValue(defaults)) write(folder, defaults)
  return defaults
}

/** The sampling values of the builds in a chat's folder. They show only in a chat on the build model. */
export function SwarmSamplingControls({
  workingDir,
  active,
  sessionModel,
  className,
}: {
  workingDir?: string | null
  /** A build is running there. */
  active: boolean
  sessionModel?: string | null
  className?: string
}) {
  const folder = sessionModel === SWARM_BUILD_MODEL && workingDir ? workingDir : null
  const { data, take } = useRead(
    folder ? ['swarm-sampling', folder, active] : null,
    async () => ({ folder, sampling: await readSampling(folder!, active) }),
    { keepsEarlier: true },
  )
  if (!folder || data?.folder !== folder) return null
  const { sampling } = data
  return (
    <SamplingKnobs
      value={sampling}
      active={active}
      className={className}
      onChange={(next) => {
        take(() => ({ folder, sampling: next }))
        write(folder, next)
      }}
      onSaveDefaults={() => saveSamplingDefaults(sampling)}
    />
  )
}
