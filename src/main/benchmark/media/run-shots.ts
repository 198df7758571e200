import type { BenchmarkShot } from '../../../shared/benchmark/media'

/** The pictures that a run left of the built application, in the order in which they are shown. */
export const readRunShots = async (_runDir: string): Promise<BenchmarkShot[]> => []

export async function writeShotSnapshot(_folder: string, _shots: readonly BenchmarkShot[]): Promise<void> {}

export const readShotSnapshot = async (_folder: string): Promise<BenchmarkShot[]> => []

/** The few that are published. */
export const pickPublicationShots = (shots: readonly BenchmarkShot[]): BenchmarkShot[] => shots.slice(0, 5)
