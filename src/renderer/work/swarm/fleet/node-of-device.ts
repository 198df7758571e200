/** The short name of a node: what stands before the first "-" of its device's name. */
export const nodeOfDevice = (device: string) => device.split('-', 1)[0] || device
