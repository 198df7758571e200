import { useMemo } from 'react'
import { useLocation } from 'react-router'
import type { ViewState } from './view-navigation.ts'

/** With what a screen was opened: its navigation state, in which `section` of the address comes first. */
export function usePageOptions<T extends object = ViewState>(): Partial<T> & { section?: string } {
  const { state, search } = useLocation()
  return useMemo(() => {
    const section = new URLSearchParams(search).get('section')
    return { ...state, ...(section !== null && { section }) }
  }, [state, search])
}
