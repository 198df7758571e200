import { lazy } from 'react'
import { trustQuestions } from '../../engine-client/recipes/recipe-trust.ts'
import { useStore } from '../../stores/use-store.ts'

const RecipeWarningModal = lazy(() => import('./recipe-warning-modal.tsx'))

/** Shows the user the questions from `confirmRecipeTrust`, one at a time. */
export function RecipeTrustHost() {
  const [question] = useStore(trustQuestions)
  if (!question) return null
  const { shown, check, answer } = question
  return (
    <RecipeWarningModal
      key={JSON.stringify(shown)}
      shown={shown}
      check={check}
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
    />
  )
}
