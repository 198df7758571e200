import { useEffect, useState } from 'react'
import { SWARM_BUILD_MODEL } from '../../../../engine/providers/provider-names.ts'
import { readSamplingDefaults, saveSamplingDefaults } from './sampling-defaults.ts'
import { SamplingKnobs } from './sampling-knobs.tsx'
import { hasSamplingValue, type SwarmSampling, sanitizeSwarmSampling } from './swarm-sampling.ts'

/** A file that cannot be written leaves the run with its models' own values. */
const write = (folder: string, sampling: SwarmSampling) =>
  void window.desktopBridge.swarmSetSampling(folder, sampling).catch(() => false)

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
  const [read, setRead] = useState<{ folder: string; sampling: SwarmSampling } | null>(null)

  useEffect(() => {
    if (!folder) return
    let isWanted = true
    const take = async () => {
      const stored = sanitizeSwarmSampling(await window.desktopBridge.swarmGetSampling(folder).catch(() => null))
      if (!isWanted) return
      const isFree = !active && !hasSamplingValue(stored)
      const sampling = isFree ? readSamplingDefaults() : stored
      setRead({ folder, sampling })
      if (isFree && hasSamplingValue(sampling)) write(folder, sampling)
    }
    void take()
    return () => {
      isWanted = false
    }
  }, [folder, active])

  if (!folder || read?.folder !== folder) return null
  return (
    <SamplingKnobs
      value={read.sampling}
      active={active}
      className={className}
      onChange={(sampling) => {
        setRead({ folder, sampling })
        write(folder, sampling)
      }}
      onSaveDefaults={() => saveSamplingDefaults(read.sampling)}
    />
  )
}
