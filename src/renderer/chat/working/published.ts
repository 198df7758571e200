import { useEffect } from 'react'
import { createStore, type Store } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

/**
 * Values that one part of a chat shares with distant parts of the window, by chat id. A value exists for as long as
 * that part provides it.
 */
export type Published<T> = Store<ReadonlyMap<string, T>>

export const createPublishedValue = <T>(): Published<T> => createStore<ReadonlyMap<string, T>>(new Map())

function setPublished<T>(published: Published<T>, sessionId: string, value: T | undefined) {
  const entries = new Map(published.get())
  if (value === undefined) entries.delete(sessionId)
  else entries.set(sessionId, value)
  published.set(entries)
}

export function usePublishValue<T>(published: Published<T>, sessionId: string | undefined, value: T | undefined) {
  useEffect(() => {
    if (sessionId === undefined || value === undefined) return
    setPublished(published, sessionId, value)
    return () => setPublished(published, sessionId, undefined)
  }, [published, sessionId, value])
}

export const usePublishedValue = <T>(published: Published<T>, sessionId: string | undefined): T | undefined =>
  useStore(published, (all) => (sessionId === undefined ? undefined : all.get(sessionId)))
