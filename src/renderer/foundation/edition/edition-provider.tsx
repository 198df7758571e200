import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { readDesktopSetting, storeDesktopSetting } from '../../engine-client/configuration/desktop-settings.ts'
import {
  applyEdition,
  type Edition,
  parseEdition,
  readStoredEdition,
  storeEdition,
} from '../../engine-client/edition/edition.ts'
import { EditionContext } from '../../engine-client/edition/use-edition.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { logRejection } from '../../stores/log-rejection.ts'

const readEdition = () =>
  logRejection(readDesktopSetting('edition'), '[EditionContext] Failed to load edition setting:', 'warn')

/**
 * Provides the edition of the app. In the local edition, the user's own machines come first. Also stores the edition,
 * so that the next window starts with it.
 */
export function EditionProvider({ children }: { children: ReactNode }) {
  const [remembered] = useState(readStoredEdition)
  const { data: stored, setData } = useRead(['setting', 'edition'], readEdition)
  const known = stored === undefined ? undefined : parseEdition(stored)
  const edition = known ?? remembered

  useLayoutEffect(() => applyEdition(edition), [edition])
  useEffect(() => {
    if (known) storeEdition(known)
  }, [known])

  const value = useMemo(() => {
    const setEdition = async (next: Edition) => {
      setData(() => next)
      try {
        await storeDesktopSetting('edition', next)
      } catch (error) {
        console.warn('[EditionContext] Failed to save edition setting:', error)
      }
      // Saving the setting also deletes the copy in the page's storage, so store it there again.
      storeEdition(next)
    }
    return { edition, setEdition, isLocal: edition === 'local' }
  }, [edition, setData])
  return <EditionContext value={value}>{children}</EditionContext>
}
