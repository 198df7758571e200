import type { BrowserWindow } from 'electron'

type Described = Pick<
  BrowserWindow,
  'id' | 'getTitle' | 'getBounds' | 'isVisible' | 'isFocused' | 'isMinimized' | 'isFullScreen' | 'isAlwaysOnTop'
> & { webContents: Pick<BrowserWindow['webContents'], 'getURL'> }

/** Describes a window for tests, in the same way for Electron and for our replacement. */
export const describeWindow = (window: Described) => ({
  id: window.id,
  title: window.getTitle(),
  url: window.webContents.getURL(),
  bounds: window.getBounds(),
  isVisible: window.isVisible(),
  isFocused: window.isFocused(),
  isMinimized: window.isMinimized(),
  isFullScreen: window.isFullScreen(),
  isAlwaysOnTop: window.isAlwaysOnTop(),
})
