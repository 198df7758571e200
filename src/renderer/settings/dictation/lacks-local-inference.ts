import { getInitializeResponse } from '../../engine/connection/engine-connection.ts'
import { capabilityFlags } from '../../foundation/models/features.tsx'

/** Whether the engine itself has said so. The flag of `useFeatures` is also off when it could not be asked. */
export const lacksLocalInference = (): Promise<boolean> =>
  getInitializeResponse().then(
    ({ vevevCapabilities }) => !capabilityFlags(vevevCapabilities).localInference,
    () => false,
  )
