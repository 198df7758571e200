import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import {
  applyEdition,
  deriveEdition,
  type Edition,
  persistStoredEdition,
  readStoredEdition,
} from '../../engine/edition/edition.ts'
import { EditionContext } from '../../engine/edition/use-edition.ts'
import { tellOthers } from '../../engine/reads/reads.ts'
import { useRead } from '../../engine/reads/use-read.ts'

async function readEdition(): Promise<Edition | null> {
  try {
    return deriveEdition(await window.desktopBridge.getSetting('edition'))
  } catch (error) {
    console.warn('[EditionContext] Failed to load edition setting:', error)
    return null
  }
}

/** Whether the person's own machines come first, here and in the next window. */
export function EditionProvider({ children }: { children: ReactNode }) {
  const [remembered] = useState(readStoredEdition)
  const { data: known, take } = useRead(['edition'], readEdition)
  const edition = known ?? remembered

  useLayoutEffect(() => applyEdition(edition), [edition])
  useEffect(() => {
    if (known) persistStoredEdition(known)
  }, [known])

  const value = useMemo(() => {
    const setEdition = async (next: Edition) => {
      take(() => next)
      try {
        await window.desktopBridge.setSetting('edition', next)
        tellOthers('edition')
      } catch (error) {
        console.warn('[EditionContext] Failed to save edition setting:', error)
      }
      // Writing the setting has taken away what the page remembers of it.
      persistStoredEdition(next)
    }
    return { edition, setEdition, isLocal: edition === 'local' }
  }, [edition, take])
  return <EditionContext value={value}>{children}</EditionContext>
}
