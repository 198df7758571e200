import { useEffect, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { listRecipes } from '../../engine/recipes/recipes-client.ts'
import { useLoaded } from '../use-loaded.ts'

const REVEAL_MS = 350

export type RecipeList = ReturnType<typeof useRecipeList>

/** The saved recipes of this window's folder. They are read when the page opens, and after every change. */
export function useRecipeList() {
  const list = useLoaded(listRecipes, 'Failed to load recipes', 'Failed to load saved recipes:')
  const { value: recipes, error, isLoading, load, loadQuietly, setError } = list
  useEffect(() => void loadQuietly(), [loadQuietly])

  // The placeholders stay a moment longer than the load, so that a quick one is no flicker.
  const [hasSettled, setSettled] = useState(false)
  useEffect(() => {
    if (isLoading) return setSettled(false)
    const timer = setTimeout(() => setSettled(true), REVEAL_MS)
    return () => clearTimeout(timer)
  }, [isLoading])

  /** Shows the failure of a change in place of the cards, and gives its text. */
  function fail(failure: unknown, fallback: string): string {
    console.error(`${fallback}:`, failure)
    const text = errorText(failure, fallback)
    setError(text)
    return text
  }

  return { recipes, error, isRevealed: hasSettled && !isLoading, load, loadQuietly, fail }
}
