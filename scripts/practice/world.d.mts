export function practiceEnvironment(home: string, inherited?: NodeJS.ProcessEnv): NodeJS.ProcessEnv
export function furnish(home: string, out: string): Promise<{ main: string; outdated: string[] }>
