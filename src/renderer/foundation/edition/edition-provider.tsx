import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import {
  applyEdition,
  deriveEdition,
  type Edition,
  persistStoredEdition,
  readStoredEdition,
} from '../../engine/edition/edition.ts'
import { EditionContext } from '../../engine/edition/use-edition.ts'

/** Whether the person's own machines come first, here and in the next window. */
export function EditionProvider({ children }: { children: ReactNode }) {
  const [edition, show] = useState(readStoredEdition)
  const chosen = useRef<Edition | null>(null)

  useLayoutEffect(() => applyEdition(edition), [edition])

  useEffect(() => {
    let isGone = false
    window.desktopBridge?.getSetting('edition').then(
      (saved) => {
        if (isGone || chosen.current) return
        const next = deriveEdition(saved)
        show(next)
        persistStoredEdition(next)
      },
      (error) => console.warn('[EditionContext] Failed to load edition setting:', error),
    )
    return () => {
      isGone = true
    }
  }, [])

  const value = useMemo(() => {
    const setEdition = async (next: Edition) => {
      chosen.current = next
      show(next)
      try {
        await window.desktopBridge.setSetting('edition', next)
      } catch (error) {
        console.warn('[EditionContext] Failed to save edition setting:', error)
      }
      // Writing the setting has taken away what the page remembers of it.
      persistStoredEdition(chosen.current)
    }
    return { edition, setEdition, isLocal: edition === 'local' }
  }, [edition])
  return <EditionContext value={value}>{children}</EditionContext>
}
