import { type FormEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { AlertBox } from '../../foundation/kit/alert-box.tsx'
import { Button } from '../../foundation/kit/button.tsx'
import { OverlayDialog } from '../../foundation/kit/overlay-dialog.tsx'
import { DEFAULT_SCHEDULE_CRON } from '../cron/cron-expression.ts'
import { CronPicker } from '../cron/cron-picker.tsx'
import { describeCronInSentence } from '../cron/describe-cron.ts'
import { recipesViewMessages as messages } from './messages.ts'
import { type RecipeDialogProps, useRecipeChange } from './use-recipe-change.ts'

export function RecipeScheduleDialog(props: RecipeDialogProps) {
  const { formatMessage } = useIntl()
  const { recipe, schedule_cron: stored } = props.saved
  const [schedule] = useState(stored ? { cron: stored } : undefined)
  const [cron, setCron] = useState(stored || DEFAULT_SCHEDULE_CRON)
  const [isValid, setValid] = useState(true)
  const { isBusy, error, change } = useRecipeChange('schedule', props)

  function save(event: FormEvent) {
    event.preventDefault()
    void change({
      needsTrust: true,
      to: cron,
      notice: [
        formatMessage(messages.scheduleSavedTitle),
        formatMessage(messages.scheduleSavedMsg, { schedule: describeCronInSentence(cron) }),
      ],
      fallback: 'Failed to save schedule',
    })
  }

  const remove = () =>
    change({
      to: null,
      notice: [formatMessage(messages.scheduleRemovedTitle), formatMessage(messages.scheduleRemovedMsg)],
      fallback: 'Failed to remove schedule',
    })

  return (
    <OverlayDialog
      className="w-[480px]"
      title={formatMessage(messages.scheduleDialogTitle, { action: schedule ? 'Edit' : 'Add' })}
      subtitle={<span className="block truncate">{recipe.title}</span>}
      closesOnBackdrop
      onClose={props.onClose}
      footer={
        <>
          {schedule && (
            <Button className="mr-auto" disabled={isBusy} onClick={remove}>
              {formatMessage(messages.removeSchedule)}
            </Button>
          )}
          <Button onClick={props.onClose}>{formatMessage(messages.cancel)}</Button>
          <Button variant="primary" type="submit" form="recipe-schedule-form" disabled={isBusy || !isValid}>
            {formatMessage(messages.save)}
          </Button>
        </>
      }
    >
      <form id="recipe-schedule-form" onSubmit={save}>
        <CronPicker schedule={schedule} onChange={setCron} isValid={setValid} />
      </form>
      {error && <AlertBox>{error}</AlertBox>}
    </OverlayDialog>
  )
}
