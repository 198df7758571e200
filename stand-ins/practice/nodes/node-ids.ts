/** The ids of the nodes with which the practice world begins. */
export const NODES = { thisMac: 'heron', studio: 'osprey', cloud: 'sonnet', pool: 'laptop-mlx' } as const
export const STRATEGY = 'everyday'
