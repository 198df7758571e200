import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { DictationProvider } from '../../../shared/protocol/dictation.ts'
import { useConfig } from '../../foundation/config/config-provider.tsx'
import { Button } from '../../foundation/kit/button.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { toneText } from '../../foundation/look/class-maps.ts'
import { useUnsavedWork } from '../../foundation/navigation/unsaved-work.ts'
import { SettingsRow } from '../cards/settings-row.tsx'
import { useSettingWrite } from '../cards/use-setting.ts'
import { dictationSettingsMessages as messages } from './messages.ts'

/**
 * Lets the user enter the key of a provider that needs a separate one for dictation. The stored key is never read back.
 */
export function ApiKeyRow({ provider, onChange }: { provider: DictationProvider; onChange: () => Promise<void> }) {
  const { formatMessage } = useIntl()
  const { upsert, remove } = useConfig()
  const { configured, configKey } = provider
  const { failure, save } = useSettingWrite(configKey ?? '', formatMessage(messages.apiKey))
  const [text, setText] = useState('')
  const [isEditing, setEditing] = useState(false)
  useUnsavedWork(() => text.trim() !== '')

  // Each step removes the focused element, so focus has to move to an element of the next step.
  const field = useRef<HTMLInputElement>(null)
  const opener = useRef<HTMLButtonElement>(null)
  const [steps, setSteps] = useState(0)
  useEffect(() => {
    if (steps > 0 && document.activeElement === document.body) (field.current ?? opener.current)?.focus()
  }, [steps])

  function edit(isOpen: boolean) {
    setText('')
    setEditing(isOpen)
    setSteps((count) => count + 1)
  }

  async function write(change: (key: string) => Promise<void>) {
    if (!configKey || !(await save(() => change(configKey)))) return
    await onChange()
    edit(false)
  }

  return (
    <SettingsRow
      title={formatMessage(messages.apiKey)}
      description={
        <>
          {formatMessage(messages.requiredForTranscription)}{' '}
          {configured && <span className={toneText.ok}>{formatMessage(messages.configured)}</span>}
        </>
      }
      failure={failure}
      control={(labels) =>
        isEditing ? (
          <form
            className="flex flex-wrap items-center gap-2"
            onSubmit={(event) => event.preventDefault()}
            onKeyDown={(event) => {
              if (event.key !== 'Escape') return
              event.preventDefault()
              edit(false)
            }}
          >
            <Input
              {...labels}
              ref={field}
              type="password"
              autoComplete="off"
              placeholder={formatMessage(messages.enterApiKey)}
              value={text}
              onChange={({ target }) => setText(target.value)}
              className="h-8 w-56"
            />
            <Button
              type="submit"
              variant="primary"
              onClick={() => text.trim() && write((key) => upsert(key, text.trim(), true))}
            >
              {formatMessage(messages.save)}
            </Button>
            <Button onClick={() => edit(false)}>{formatMessage(messages.cancel)}</Button>
          </form>
        ) : (
          <>
            <Button ref={opener} onClick={() => edit(true)}>
              {formatMessage(configured ? messages.updateApiKey : messages.addApiKey)}
            </Button>
            {configured && (
              <Button variant="destructive" onClick={() => write((key) => remove(key, true))}>
                {formatMessage(messages.removeApiKey)}
              </Button>
            )}
          </>
        )
      }
    />
  )
}
