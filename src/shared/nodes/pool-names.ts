const MLX_SUFFIX = '-mlx'

export const slugMachineName = (name: string) =>
  name
    .trim()
    .toLowerCase()
    .replace(/[\s_]+/g, '-')
    .replace(/[^a-z0-9.-]/g, '')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')

const poolModelStem = (modelId: string) =>
  (modelId.split('/').at(-1) ?? '')
    .toLowerCase()
    .split('-')
    .filter((part) => part && part !== 'mlx')
    .join('-')

export const poolDeviceId = (macName: string) => slugMachineName(macName) + MLX_SUFFIX

/** Returns the name that a Mac uses when it serves a model to the pool. */
export const poolModelId = (macName: string, modelId: string) =>
  `${slugMachineName(macName)}-${poolModelStem(modelId)}${MLX_SUFFIX}`

/** Whether a device of the pool serves this model. The device may refer to the model by any of its three names. */
export const isPoolModel = (deviceId: string, deviceModel: string, servedName: string, modelId: string) =>
  deviceModel === servedName ||
  deviceModel === modelId ||
  (deviceId.endsWith(MLX_SUFFIX) &&
    deviceModel === `${deviceId.slice(0, -MLX_SUFFIX.length)}-${poolModelStem(modelId)}${MLX_SUFFIX}`)
