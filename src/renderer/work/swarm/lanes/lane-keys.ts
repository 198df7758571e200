import { ownMember } from '../../../../shared/is-record.ts'
import { laneKeyOfFile } from '../../../../shared/swarm/lane-key.ts'

/**
 * The keys of a run's lanes. One that a file name cannot hold stands among the digests twice, as its file has it too:
 * that one is left out.
 */
export function laneKeysOf(digests: Readonly<Record<string, unknown>>): string[] {
  const isFileName = (key: string) => {
    const meant = key.includes('~') ? laneKeyOfFile(key) : key
    return meant !== key && Object.hasOwn(digests, meant)
  }
  return Object.keys(digests).filter((key) => !isFileName(key))
}

export const digestOf = ownMember
