import { handle } from '../channels'

/** No agents are kept on the desk yet. */
export function registerVevevDeskChannels(): void {
  handle('vevev-work-list', () => [])
}
