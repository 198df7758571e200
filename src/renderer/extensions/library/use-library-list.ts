import { useEffect, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { keptIfSame } from '../../../shared/kept-if-same.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { useEngineRead } from '../../foundation/config/use-engine-read.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

export interface LibrarySource<List> {
  read: () => Promise<List>
  /** What there is before the first answer. */
  empty: List
  /** Said of a failure that has no text. */
  failure?: string
  /** Besides the window's focus, this says that the list is worth reading again. */
  event?: 'imagegen-image-created' | 'voicegen-takes-changed'
}

/** Reads never overlap: whatever is asked for during one becomes a single further read after it. */
export function createLibraryList<List>({ read, empty, failure }: LibrarySource<List>) {
  const store = createStore<{ list: List; loaded: boolean; error?: string }>({ list: empty, loaded: false })
  let running: Promise<void> | undefined
  let again = false
  let changes = 0

  const readUntilFresh = async () => {
    do {
      again = false
      const changesBefore = changes
      try {
        const list = await answerInTime(Promise.resolve().then(read))
        if (changes !== changesBefore) again = true
        else store.set(keptIfSame(store.get(), { list, loaded: true }))
      } catch (reason) {
        store.set({ list: store.get().list, loaded: true, error: errorText(reason, failure) })
      }
    } while (again)
    running = undefined
  }

  return {
    store,
    /** Resolves when the list is fresh or its error is shown. */
    reload: (): Promise<void> => {
      again = true
      running ??= readUntilFresh()
      return running
    },
    /** Puts in what an action has answered. A read that began before it is made again. */
    change: (changed: (list: List) => List) => {
      changes++
      store.set({ ...store.get(), list: changed(store.get().list) })
    },
  }
}

/** A list of the library. A failed read keeps the last list. Only the source of the first render counts. */
export function useLibraryList<List>(source: LibrarySource<List>) {
  const [{ store, reload, change }] = useState(() => createLibraryList(source))
  const { event } = source
  useEngineRead(reload)
  useEffect(() => {
    window.addEventListener('focus', reload)
    const stopHearing = event && onAppEvent(event, reload)
    return () => {
      window.removeEventListener('focus', reload)
      stopHearing?.()
    }
  }, [event, reload])
  return { ...useStore(store), reload, change }
}
