import { useRef } from 'react'
import { useIntl } from 'react-intl'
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
import { MarkdownContent } from '../../foundation/markdown/markdown-content.tsx'
import { recipeWarningModalMessages as messages } from './messages.ts'
import { recipeReach } from './recipe-reach.ts'

const WARNING_SIGN = '\u26a0\ufe0f'

const REACHED = [
  ['commands', messages.commandsLabel],
  ['addresses', messages.addressesLabel],
  ['secrets', messages.secretsLabel],
  ['files', messages.filesLabel],
  ['values', messages.valuesLabel],
] as const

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
  const { title, description, instructions, prompt } = recipe
  const reach = recipeReach(recipe)
  const isChecking = check === undefined
  const hasWarnings = check === 'hidden-characters'
  const label = cn(typeScale.body, fontWeight.semibold)
  const cancel = useRef<HTMLButtonElement>(null)
  const keepOpen = (event: Event) => event.preventDefault()

  return (
    <Dialog open onOpenChange={(open) => !open && onCancel()}>
      <DialogPortal>
        <DialogOverlay />
        <DialogLayer
          data-testid="recipe-warning-modal"
          onOpenAutoFocus={(event) => {
            event.preventDefault()
            cancel.current?.focus()
          }}
          onEscapeKeyDown={keepOpen}
          onPointerDownOutside={keepOpen}
          onInteractOutside={keepOpen}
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
              {REACHED.filter(([kind]) => reach[kind].length > 0).map(([kind, heading]) => (
                <div key={kind}>
                  <h4 className={label}>{formatMessage(heading)}</h4>
                  <ul data-testid={`recipe-${kind}`} className="mt-1 flex flex-col gap-1">
                    {reach[kind].map((line) => (
                      <li
                        key={line}
                        className={cn('bg-qv-surface px-2 py-1 whitespace-pre-wrap', radii.control, typeScale.mono)}
                      >
                        {line}
                      </li>
                    ))}
                  </ul>
                </div>
              ))}
              {prompt && (
                <div>
                  <h4 className={label}>{formatMessage(messages.promptLabel)}</h4>
                  <p data-testid="recipe-prompt" className="whitespace-pre-wrap">
                    {prompt}
                  </p>
                </div>
              )}
              {instructions && (
                <div>
                  <h4 className={label}>{formatMessage(messages.instructionsLabel)}</h4>
                  <MarkdownContent content={instructions} />
                </div>
              )}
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
