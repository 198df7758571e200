import { app } from 'electron'
import { dirArgument } from '../links/start-arguments'
import { mainLog } from '../log/main-log'
import { openWindowForDir } from '../windows/chat-window'

let launchHandledByLink = false
let decided = false

/** Said by a link that opens a window while Vesk starts, so that no second one opens. */
export function linkOpensFirstWindow(): void {
  launchHandledByLink = true
}

/** Until then, the first window is still to come by itself. */
export const isFirstWindowDecided = (): boolean => decided

export const openLaunchWindow = () => openWindowForDir(dirArgument(process.argv, app.isPackaged))

export async function openFirstWindow(): Promise<void> {
  decided = true
  if (launchHandledByLink) mainLog.info('[Main] Skipping window creation in appMain - open-url already handled launch')
  else await openLaunchWindow()
}
