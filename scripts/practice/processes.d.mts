export function processesOf(home: string): { pid: number; command: string }[]
export function endProcessesOf(home: string): Promise<void>
