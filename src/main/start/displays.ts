import { BrowserWindow, powerMonitor, screen } from 'electron'
import { floatingGlance } from '../glance/floating-glance.ts'
import { repaintWindow } from '../windows/keep-painted.ts'

/** Some systems leave windows blank after sleep or a change of displays. */
export function followDisplays(): void {
  const repaintWindows = () => BrowserWindow.getAllWindows().forEach(repaintWindow)
  const changed = () => floatingGlance.controller?.displaysChanged()
  screen.on('display-removed', changed)
  for (const event of ['display-added', 'display-metrics-changed'] as const) {
    // One name at a time is all that the frame's types accept.
    screen.on(event as 'display-added', () => {
      changed()
      repaintWindows()
    })
  }
  powerMonitor.on('unlock-screen', repaintWindows)
  powerMonitor.on('resume', repaintWindows)
}
