import { type FormEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { AlertBox } from '../../foundation/kit/alert-box.tsx'
import { Button } from '../../foundation/kit/button.tsx'
import { FormHint } from '../../foundation/kit/form-parts.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { OverlayDialog } from '../../foundation/kit/overlay-dialog.tsx'
import { recipesViewMessages as messages } from './messages.ts'
import { type RecipeDialogProps, useRecipeChange } from './use-recipe-change.ts'

export function SlashCommandDialog(props: RecipeDialogProps) {
  const { formatMessage } = useIntl()
  const { slash_command: stored } = props.saved
  const [command, setCommand] = useState(stored ?? '')
  const { isBusy, error, change } = useRecipeChange('command', props)
  const removed = formatMessage(messages.slashCommandRemovedMsg)

  function save(event: FormEvent) {
    event.preventDefault()
    void change({
      needsTrust: command !== '',
      to: command || null,
      notice: [
        formatMessage(messages.slashCommandSavedTitle),
        command ? formatMessage(messages.slashCommandSavedMsg, { command }) : removed,
      ],
      fallback: 'Failed to save slash command',
    })
  }

  const remove = () =>
    change({
      to: null,
      notice: [formatMessage(messages.slashCommandRemovedTitle), removed],
      fallback: 'Failed to remove slash command',
    })

  return (
    <OverlayDialog
      className="w-[500px]"
      title={formatMessage(messages.slashCommandTitle)}
      subtitle={formatMessage(messages.slashCommandDescription)}
      closesOnBackdrop
      isChanged={() => !isBusy && command !== (stored ?? '')}
      onClose={props.onClose}
      footer={
        <>
          {stored && (
            <Button variant="destructive" className="mr-auto" disabled={isBusy} onClick={remove}>
              {formatMessage(messages.remove)}
            </Button>
          )}
          <Button variant="ghost" onClick={props.onClose}>
            {formatMessage(messages.cancel)}
          </Button>
          <Button variant="primary" type="submit" form="slash-command-form" aria-busy={isBusy || undefined}>
            {formatMessage(messages.save)}
          </Button>
        </>
      }
    >
      <form id="slash-command-form" onSubmit={save} className="flex flex-col gap-1.5">
        <div className="relative flex items-center font-mono">
          <span aria-hidden className="pointer-events-none absolute left-3 text-qv-ink-3">
            /
          </span>
          <Input
            autoComplete="off"
            spellCheck={false}
            aria-label={formatMessage(messages.slashCommandTitle)}
            aria-describedby="slash-command-hint"
            placeholder={formatMessage(messages.slashCommandPlaceholder)}
            className="pl-6"
            value={command}
            onChange={({ target }) => setCommand(target.value)}
          />
        </div>
        <FormHint id="slash-command-hint" className="min-h-lh wrap-anywhere">
          {command && formatMessage(messages.slashCommandUsageHint, { command })}
        </FormHint>
      </form>
      {error && <AlertBox>{error}</AlertBox>}
    </OverlayDialog>
  )
}
