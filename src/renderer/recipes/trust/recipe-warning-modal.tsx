import { useRef } from 'react'
import { useIntl } from 'react-intl'
import { withoutHiddenCharacters } from '../../../shared/hidden-characters.ts'
import type { Recipe } from '../../../shared/protocol/recipes.ts'
import type { RecipeCheck } from '../../engine/recipes/recipe-trust.ts'
import { Button } from '../../foundation/kit/button.tsx'
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogLayer,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
} from '../../foundation/kit/dialog.tsx'
import { ScrollBox } from '../../foundation/kit/scroll-box.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { fontWeight, radii, surfaces, toneOutline, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { recipeWarningModalMessages as messages } from './messages.ts'
import { recipeReach } from './recipe-reach.ts'

const WARNING_SIGN = '\u26a0\ufe0f'

/** What can do most harm comes first. */
const SECTIONS = [
  ['commands', messages.commandsLabel],
  ['addresses', messages.addressesLabel],
  ['secrets', messages.secretsLabel],
  ['files', messages.filesLabel],
  ['extensions', messages.extensionsLabel],
  ['model', messages.modelLabel],
  ['prompt', messages.promptLabel],
  ['instructions', messages.instructionsLabel],
  ['values', messages.valuesLabel],
  ['texts', messages.textsLabel],
] as const

const PROSE = ['prompt', 'instructions', 'texts']
const NAMES = ['secrets', 'extensions', 'model']

/** A long gap would look like the end of a text. */
const withoutGaps = (text: string) => text.replace(/\n\s*\n/g, '\n\n').trim()

/** Asks whether a recipe may run. Only its buttons answer, and it can be trusted once it has been checked. */
export default function RecipeWarningModal({
  recipe,
  check,
  onConfirm,
  onCancel,
}: {
  recipe: Recipe
  check?: RecipeCheck
  onConfirm: () => void
  onCancel: () => void
}) {
  const { formatMessage } = useIntl()
  // As the model gets it: Markdown would hide comments and the targets of links, and a hidden character can turn a
  // command round.
  const shown = withoutHiddenCharacters(recipe)
  const { title, description, instructions, prompt } = shown
  const lines = {
    ...recipeReach(shown),
    prompt: prompt ? [prompt] : [],
    instructions: instructions ? [instructions] : [],
  }
  const isChecking = check === undefined
  const hasWarnings = check === 'hidden-characters'
  const label = cn(typeScale.body, fontWeight.semibold)
  const cancel = useRef<HTMLButtonElement>(null)

  return (
    <Dialog open>
      <DialogPortal>
        <DialogOverlay />
        <DialogLayer
          data-testid="recipe-warning-modal"
          onOpenAutoFocus={(event) => {
            event.preventDefault()
            cancel.current?.focus()
          }}
          className={cn(
            'flex max-h-[max(80dvh,min(100dvh-1rem,32rem))] w-full max-w-[min(600px,calc(100vw-2rem))] flex-col gap-4 p-6 [@media(height<32rem)]:gap-2.5 [@media(height<32rem)]:p-4',
            surfaces.overlay,
          )}
        >
          <DialogTitle>
            {WARNING_SIGN} {formatMessage(hasWarnings ? messages.securityWarningTitle : messages.newRecipeWarningTitle)}
          </DialogTitle>
          {!isChecking && check !== 'clean' && (
            <p data-testid="recipe-check" className={cn('p-3 text-qv-body', radii.control, toneOutline.warn)}>
              {formatMessage(hasWarnings ? messages.hiddenCharsWarning : messages.notChecked)}
            </p>
          )}
          <DialogDescription>
            {!hasWarnings && formatMessage(messages.firstTimeDescription)}
            {formatMessage(messages.trustSource)}
          </DialogDescription>
          <ScrollBox className={cn('min-h-0 p-4', radii.card, surfaces.inset)}>
            <h3 className={cn('mb-3', typeScale.h2, fontWeight.semibold)}>{formatMessage(messages.recipePreview)}</h3>
            <div className="flex flex-col gap-3 wrap-anywhere">
              {title && (
                <p>
                  <span className={label}>{formatMessage(messages.titleLabel)}</span> {title}
                </p>
              )}
              {description && (
                <p>
                  <span className={label}>{formatMessage(messages.descriptionLabel)}</span> {description}
                </p>
              )}
              {SECTIONS.filter(([kind]) => lines[kind].length > 0).map(([kind, heading]) => (
                <div key={kind}>
                  <h4 className={label}>{formatMessage(heading)}</h4>
                  <ul
                    data-testid={`recipe-${kind}`}
                    className={cn('mt-1 flex gap-1', NAMES.includes(kind) ? 'flex-wrap' : 'flex-col')}
                  >
                    {lines[kind].map((line) => (
                      <li
                        key={line}
                        className={cn(
                          'bg-qv-surface px-2 py-1 whitespace-pre-wrap',
                          radii.control,
                          PROSE.includes(kind) ? typeScale.body : typeScale.mono,
                        )}
                      >
                        {withoutGaps(line)}
                      </li>
                    ))}
                  </ul>
                </div>
              ))}
            </div>
          </ScrollBox>
          <DialogFooter>
            <Button ref={cancel} onClick={onCancel}>
              {formatMessage(messages.cancel)}
            </Button>
            <Button variant="primary" disabled={isChecking} onClick={onConfirm}>
              {isChecking && <Spinner />}
              {formatMessage(messages.trustAndExecute)}
            </Button>
          </DialogFooter>
        </DialogLayer>
      </DialogPortal>
    </Dialog>
  )
}
