export const ENGINE_CONFIG: string
export const ANSWERED: string
export function environmentIn(home: string): NodeJS.ProcessEnv
