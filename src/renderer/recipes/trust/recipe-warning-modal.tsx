import { useIntl } from 'react-intl'
import { withoutHiddenCharacters } from '../../../shared/hidden-characters.ts'
import type { Recipe } from '../../../shared/protocol/recipes.ts'
import type { RecipeCheck } from '../../engine/recipes/recipe-trust.ts'
import { TrustDialog, type TrustSection } from '../../foundation/trust/trust-dialog.tsx'
import { recipeWarningModalMessages as messages } from './messages.ts'
import { recipeReach } from './recipe-reach.ts'

/** What can do most harm comes first, and no text of the recipe's own stands above it. */
const SECTIONS = [
  ['commands', messages.commandsLabel],
  ['addresses', messages.addressesLabel],
  ['secrets', messages.secretsLabel, 'names'],
  ['title', messages.titleLabel, 'prose'],
  ['description', messages.descriptionLabel, 'prose'],
  ['files', messages.filesLabel],
  ['extensions', messages.extensionsLabel, 'names'],
  ['model', messages.modelLabel, 'names'],
  ['prompt', messages.promptLabel, 'prose'],
  ['instructions', messages.instructionsLabel, 'prose'],
  ['values', messages.valuesLabel],
  ['texts', messages.textsLabel, 'prose'],
] as const

interface RecipeWarningModalProps {
  recipe: Recipe
  check?: RecipeCheck
  onConfirm: () => void
  onCancel: () => void
}

/** Asks whether a recipe may run. It can be trusted once it has been checked. */
export default function RecipeWarningModal({ recipe, check, onConfirm, onCancel }: RecipeWarningModalProps) {
  const { formatMessage } = useIntl()
  // As the model gets it: Markdown would hide comments and the targets of links, and a hidden character can turn a
  // command round.
  const shown = withoutHiddenCharacters(recipe)
  const texts = (text: string | null | undefined) => (text ? [text] : [])
  const lines = {
    ...recipeReach(shown),
    title: texts(shown.title),
    description: texts(shown.description),
    prompt: texts(shown.prompt),
    instructions: texts(shown.instructions),
  }
  const isChecking = check === undefined
  const hasWarnings = check === 'hidden-characters'

  return (
    <TrustDialog
      testId="recipe-warning-modal"
      title={formatMessage(hasWarnings ? messages.securityWarningTitle : messages.newRecipeWarningTitle)}
      warning={
        isChecking || check === 'clean'
          ? undefined
          : {
              testId: 'recipe-check',
              text: formatMessage(hasWarnings ? messages.hiddenCharsWarning : messages.notChecked),
            }
      }
      description={`${hasWarnings ? '' : formatMessage(messages.firstTimeDescription)}${formatMessage(messages.trustSource)}`}
      preview={{
        heading: formatMessage(messages.recipePreview),
        sections: SECTIONS.map(
          ([kind, heading, reads]): TrustSection => ({
            testId: `recipe-${kind}`,
            heading: formatMessage(heading),
            lines: lines[kind],
            reads,
          }),
        ),
      }}
      isChecking={isChecking}
      words={{ confirm: formatMessage(messages.trustAndExecute), cancel: formatMessage(messages.cancel) }}
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  )
}
