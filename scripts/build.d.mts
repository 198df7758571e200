export function builtParts(...parts: string[]): Promise<string>
