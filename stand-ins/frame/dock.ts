import type { Dock } from 'electron'

type Members = Pick<Dock, 'setIcon' | 'setMenu' | 'show' | 'hide' | 'isVisible'>

let isVisible = true

/** On macOS the dock shows Chromium, whose icon and menu are its own. */
export const dock: Members | undefined =
  process.platform === 'darwin'
    ? {
        setIcon: () => {},
        setMenu: () => {},
        show: async () => {
          isVisible = true
        },
        hide: () => {
          isVisible = false
        },
        isVisible: () => isVisible,
      }
    : undefined
