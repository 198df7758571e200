import { useState } from 'react'
import { useIntl } from 'react-intl'
import { findStrategy } from '../../../shared/nodes/strategies.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { DialogDescription, DialogFooter } from '../../foundation/kit/dialog.tsx'
import { FormField } from '../../foundation/kit/form-field.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { Unsaved } from '../../foundation/navigation/unsaved-work.ts'
import { useTourSurface } from '../../foundation/tours/tour-surface.ts'
import { useNodeStatus } from '../../serving/nodes/node-status.ts'
import { RefusalsAlert } from '../../serving/nodes/refusals-alert.tsx'
import { tryNodesWrite } from '../../serving/nodes/try-nodes-write.ts'
import { ChatNodesFrame } from './chat-nodes-frame.tsx'
import { chatNodesMessages as messages } from './messages.ts'

/** Gives a chat's own node set a name, and frees it from the chat. */
export function SaveChatNodesDialog({ strategyId, onClose }: { strategyId: string; onClose: () => void }) {
  const { formatMessage: say } = useIntl()
  const status = useNodeStatus()
  const [typed, setTyped] = useState('')
  const [isSaving, setSaving] = useState(false)
  const [refusals, setRefusals] = useState<string[]>([])
  const name = typed.trim()
  const canSave = name !== '' && !isSaving
  useTourSurface('save-strategy')

  async function save() {
    if (!canSave) return
    if (status.kind === 'failed') return setRefusals([say(messages.readFailed, { error: status.error })])
    const config = status.kind === 'read' ? status.read.config : null
    // The set may have gone in another window; writing the rest back would look like a save.
    if (!config || !findStrategy(config, strategyId)) return setRefusals([say(messages.saveFailed)])
    setSaving(true)
    setRefusals([])
    const strategies = config.strategies.map((strategy) =>
      strategy.id === strategyId ? { ...strategy, name, chat: undefined } : strategy,
    )
    const refused = await tryNodesWrite({ ...config, strategies }, say(messages.saveFailed))
    setSaving(false)
    if (refused) setRefusals(refused)
    else onClose()
  }

  return (
    <ChatNodesFrame
      testId="save-chat-nodes-dialog"
      title={say(messages.saveTitle)}
      description={<DialogDescription>{say(messages.saveBody)}</DialogDescription>}
      onClose={onClose}
    >
      <Unsaved when={canSave} />
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault()
          // React would pass it on to the composer that the dialog was opened from.
          event.stopPropagation()
          void save()
        }}
      >
        <FormField label={say(messages.saveName)}>
          {(control) => (
            <Input
              {...control}
              data-testid="save-chat-nodes-name"
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
          )}
        </FormField>
        <RefusalsAlert testId="save-chat-nodes-refusals" heading={say(messages.notSaved)} messages={refusals} />
        <DialogFooter className="items-center">
          {!name && <p className={cn('mr-auto', typeScale.meta)}>{say(messages.saveEmptyName)}</p>}
          <Button onClick={onClose}>{say(messages.cancel)}</Button>
          <Button
            type="submit"
            variant="primary"
            icon={isSaving && <Spinner />}
            data-testid="save-chat-nodes-save"
            disabled={!canSave}
          >
            {say(messages.save)}
          </Button>
        </DialogFooter>
      </form>
    </ChatNodesFrame>
  )
}
