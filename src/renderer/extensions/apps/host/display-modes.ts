const MCP_DISPLAY_MODES = ['inline', 'fullscreen', 'pip'] as const

/** The modes that apps know. */
export type AppMode = (typeof MCP_DISPLAY_MODES)[number]
/** "standalone" is an app that has a window to itself. */
export type DisplayMode = AppMode | 'standalone'

export const INLINE_HEIGHT = 200
export const FULLSCREEN_HEADER_HEIGHT = 48
export const PIP = { width: 400, height: 300, right: 16, bottom: 140 }

export interface Size {
  width: number
  height: number
}

export interface Offset {
  x: number
  y: number
}

/** Those of our modes that an app declared, in our order. */
export const effectiveModesOf = (declared: unknown): AppMode[] =>
  Array.isArray(declared) ? MCP_DISPLAY_MODES.filter((mode) => declared.includes(mode)) : []

/** What an app may ask for: any mode, unless it named some. */
export const modesToAskFor = (effective: readonly AppMode[]) => (effective.length ? effective : MCP_DISPLAY_MODES)

/** Apps refuse a host that names a mode which they do not know, and one that fills its window is as good as fullscreen. */
export const modeToTell = (mode: DisplayMode): AppMode => (mode === 'standalone' ? 'fullscreen' : mode)

/** The room that an app is told of. Under its tool call it is as high as it likes. */
export function mcpContainerDimensions(mode: DisplayMode, width: number, height: number) {
  if (width <= 0) return undefined
  if (mode === 'inline') return { width }
  return height > 0 ? { width, height } : undefined
}

const within = (value: number, least: number, most: number) =>
  least > most ? 0 : Math.min(Math.max(value, least), most)

/** Keeps the floating panel in the window. */
export const clampPipOffset = ({ x, y }: Offset, window: Size): Offset => ({
  x: PIP.width + PIP.right > window.width ? 0 : within(x, PIP.width + PIP.right - window.width, PIP.right),
  y: within(y, PIP.height + PIP.bottom - window.height, PIP.bottom),
})
