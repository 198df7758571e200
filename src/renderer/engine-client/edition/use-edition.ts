import { createContext, useContext } from 'react'
import { type Edition, readStoredEdition } from './edition.ts'

interface EditionContextValue {
  edition: Edition
  setEdition: (edition: Edition) => void
  isLocal: boolean
}

export const EditionContext = createContext<EditionContextValue | null>(null)

export function useEdition(): EditionContextValue {
  const value = useContext(EditionContext)
  if (!value) throw new Error('useEdition must be used within an EditionProvider')
  return value
}

/**
 * Whether the app is in its "local" edition, which puts the user's own machines first. Outside the provider, this uses
 * the stored edition.
 */
export const useIsLocalEdition = (): boolean => useContext(EditionContext)?.isLocal ?? readStoredEdition() === 'local'
