import { useIntl } from 'react-intl'
import { withoutHiddenCharacters } from '../../../shared/hidden-characters.ts'
import type { SubRecipeText } from '../../../shared/protocol/recipes.ts'
import type { RecipeCheck } from '../../engine-client/recipes/recipe-trust.ts'
import type { ShownRecipe } from '../../engine-client/recipes/shown-recipe.ts'
import { TrustDialog, type TrustSection } from '../../foundation/trust/trust-dialog.tsx'
import { listRecipeAccess } from './list-recipe-access.ts'
import { recipeWarningModalMessages as messages } from './messages.ts'

/**
 * The sections of the dialog. The most dangerous ones come first, so that the recipe's title and other prose can't push
 * them down.
 */
const SECTIONS = [
  ['commands', messages.commandsLabel],
  ['folder', messages.folderLabel],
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

const nonEmptyTexts = (...texts: (string | null | undefined)[]) => texts.filter((text) => !!text) as string[]

/**
 * Returns everything that a sub-recipe says to the model that runs it and to the model that calls it. If the sub-recipe
 * can't be used, returns the reason.
 */
function subRecipeTexts(text: SubRecipeText): string[] {
  if (typeof text === 'string') return [text]
  const { title, description, prompt, instructions, parameters } = text
  const { values, texts } = listRecipeAccess(text)
  const asked = (parameters ?? []).map(({ key, description }) => `${key}: ${description}`)
  return [...nonEmptyTexts(title, description, prompt, instructions), ...asked, ...values, ...texts]
}

interface RecipeWarningModalProps {
  shown: ShownRecipe
  check?: RecipeCheck
  onConfirm: () => void
  onCancel: () => void
}

/**
 * Asks whether a recipe may run. The user can't trust the recipe while it's being checked. If the check fails, the
 * dialog says so, and the user can still decide.
 */
export default function RecipeWarningModal({ shown, check, onConfirm, onCancel }: RecipeWarningModalProps) {
  const { formatMessage } = useIntl()
  // Show plain text without hidden characters, as the model gets it. Markdown would hide comments and the targets of
  // links, and hidden characters could reverse a command.
  const { recipe, subRecipes = [], folder } = withoutHiddenCharacters(shown)
  const lines = {
    ...listRecipeAccess(recipe, subRecipes),
    folder: nonEmptyTexts(folder),
    title: nonEmptyTexts(recipe.title),
    description: nonEmptyTexts(recipe.description),
    prompt: nonEmptyTexts(recipe.prompt),
    instructions: nonEmptyTexts(recipe.instructions),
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
      description={`${hasWarnings ? '' : formatMessage(folder ? messages.firstTimeInFolder : messages.firstTimeDescription)}${formatMessage(messages.trustSource)}`}
      preview={{
        heading: formatMessage(messages.recipePreview),
        sections: [
          ...SECTIONS.map(
            ([kind, heading, reads]): TrustSection => ({
              testId: `recipe-${kind}`,
              heading: formatMessage(heading),
              lines: lines[kind],
              reads,
            }),
          ),
          ...subRecipes.map(
            (text, index): TrustSection => ({
              testId: `recipe-sub-recipe-${index}`,
              heading: formatMessage(messages.subRecipeLabel),
              lines: [...new Set([recipe.sub_recipes![index]!.path, ...subRecipeTexts(text)])],
              reads: 'prose',
            }),
          ),
        ],
      }}
      isChecking={isChecking}
      words={{ confirm: formatMessage(messages.trustAndExecute), cancel: formatMessage(messages.cancel) }}
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  )
}
