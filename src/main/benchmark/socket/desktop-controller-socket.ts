export interface DesktopControllerSocket {
  env: Record<string, string>
  close(): void
}

/** The socket over which the engine follows and steers benchmarks for a linked controller. */
export const ensureDesktopControllerSocket = async (): Promise<DesktopControllerSocket | null> => null
export const closeDesktopControllerSocket = (): void => {}
