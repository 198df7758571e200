export function showOffScreen(devToolsPort: number): Promise<string>
