import { useContext, useEffect } from 'react'
import type { Macs } from '../../serving/macs/create-macs.ts'
import { MacsContext } from '../../serving/macs/use-macs.ts'
import { type CardWork, createCardWork } from './card-work.ts'

const works = new WeakMap<Macs, CardWork>()

/** An operation outlives a look at another tab of the engine page, so its marker and notice live as long as that page. */
export function useCardWork(): CardWork {
  const page = useContext(MacsContext)!
  if (!works.has(page)) works.set(page, createCardWork())
  const work = works.get(page)!
  useEffect(
    () => () => {
      work.startedHere.set(new Map())
      work.saveStates.set(new Map())
    },
    [work],
  )
  return work
}
