import { useEffect, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { currentWorkingDir } from '../../engine/current-working-dir.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { listRecipes } from '../../engine/recipes/recipes-client.ts'
import { logged } from '../../stores/logged.ts'

const REVEAL_MS = 350

export type RecipeList = ReturnType<typeof useRecipeList>

/** The saved recipes of this window's folder. */
export function useRecipeList() {
  /** Why a change was not made. It stands in place of the cards until these are read again. */
  const [failure, setFailure] = useState<string>()
  async function read() {
    const saved = await logged(listRecipes(), 'Failed to load saved recipes:')
    setFailure(undefined)
    return saved
  }
  const list = useRead(['recipes', currentWorkingDir()], read, { onFocus: true })
  const { data: recipes, isRead, again } = list
  const unread = list.error === undefined ? undefined : errorText(list.error, 'Failed to load recipes')

  const [isReloading, setReloading] = useState(false)
  const isLoading = !isRead || isReloading

  // The placeholders stay a moment longer than the load, so that a quick one is no flicker.
  const [hasSettled, setSettled] = useState(false)
  useEffect(() => {
    if (isLoading) return setSettled(false)
    const timer = setTimeout(() => setSettled(true), REVEAL_MS)
    return () => clearTimeout(timer)
  }, [isLoading])

  /** Under the placeholders; `again` changes nothing on the screen before its answer is there. */
  async function load() {
    setReloading(true)
    await again()
    setReloading(false)
  }

  /** Shows the failure of a change in place of the cards, and gives its text. */
  function fail(reason: unknown, fallback: string): string {
    console.error(`${fallback}:`, reason)
    const text = errorText(reason, fallback)
    setFailure(text)
    return text
  }

  return { recipes, error: failure ?? unread, isRevealed: hasSettled && !isLoading, load, again, fail }
}
