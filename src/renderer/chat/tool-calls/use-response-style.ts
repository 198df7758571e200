import { useSyncExternalStore } from 'react'
import { onAppEvent } from '../../engine/app-event.ts'
import { createStore } from '../../stores/create-store.ts'

/** How much the person wants to see of each tool call: all of it, unless "concise". */
const style = createStore<string>('concise')
let isFollowed = false

async function read() {
  try {
    style.set(await window.desktopBridge.getSetting('responseStyle'))
  } catch (error) {
    console.error('The response style could not be read:', error)
  }
}

function subscribe(listener: () => void) {
  if (!isFollowed) {
    isFollowed = true
    void read()
    onAppEvent('responseStyleChanged', () => void read())
  }
  return style.subscribe(listener)
}

export const useIsDetailed = () => useSyncExternalStore(subscribe, () => style.get() !== 'concise')
