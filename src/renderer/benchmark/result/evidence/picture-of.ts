import type { BenchmarkShot } from '../../../../shared/benchmark/media.ts'

/** The address by which a page shows it. */
export const pictureOf = ({ b64 }: BenchmarkShot) => `data:image/png;base64,${b64}`
