import { type MouseEvent, useState } from 'react'
import { PathContextMenu } from './path-context-menu.tsx'

/** The menu of a line that may name a file, at the place of the right-click. */
export function usePathMenu(path: string | null, line: string) {
  const [place, setPlace] = useState<{ x: number; y: number }>()
  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    setPlace({ x: event.clientX, y: event.clientY })
  }
  const menu = place && <PathContextMenu {...place} path={path} line={line} onClose={() => setPlace(undefined)} />
  return { openMenu, menu }
}
