import CircleAlert from 'lucide-react/icons/circle-alert'
import { type ChangeEvent, type KeyboardEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { defaultSettings, type ExternalMarlod } from '../../../shared/settings.ts'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { FormField } from '../../foundation/kit/form-field.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { fontWeight, radii, toneOutline, toneText } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { useUnsavedWork } from '../../foundation/navigation/unsaved-work.ts'
import { desktopSource } from '../cards/setting-sources.ts'
import { SettingsBlock, SettingsCard } from '../cards/settings-card.tsx'
import { SwitchRow } from '../cards/settings-row.tsx'
import { useShowThenPutBack } from '../cards/use-setting.ts'
import { externalBackendSectionMessages as messages } from './messages.ts'
import { type UrlProblem, validateExternalBackendUrl } from './validate-external-backend-url.ts'

const EXTERNAL_BACKEND_DEFAULTS = defaultSettings.externalMarlod

type Field = 'url' | 'secret' | 'certFingerprint'

/** The engine of new windows, where it is not the one that Vesk starts. */
export default function ExternalBackendSection() {
  const { formatMessage } = useIntl()
  const { value, isRead, failure, change } = useShowThenPutBack(
    {
      ...desktopSource('externalMarlod', EXTERNAL_BACKEND_DEFAULTS),
      log: { save: 'Failed to save external backend settings:' },
    },
    formatMessage(messages.title),
  )
  const [typed, setTyped] = useState<Partial<Pick<ExternalMarlod, Field>>>({})
  const [problem, setProblem] = useState<UrlProblem>()
  const backend = { ...value, ...typed }

  function check({ url, certFingerprint }: ExternalMarlod) {
    const found = validateExternalBackendUrl(url, certFingerprint)
    setProblem(found)
    return !found
  }

  /** What is stored counts as typed no longer, or it would hide, and later undo, what another window stores. */
  async function save(record: ExternalMarlod) {
    if (!(await change(record))) return false
    setTyped((now) => Object.fromEntries(Object.entries(now).filter(([name, text]) => text !== record[name as Field])))
    return true
  }

  async function leave(name: Field) {
    if (name !== 'secret' && !check(backend)) return false
    return JSON.stringify(backend) === JSON.stringify(value) || save(backend)
  }
  useUnsavedWork(() => Object.keys(typed).length > 0, { save: () => leave('url') })

  // The fields stay usable during a save: the person has just moved on to the next one, and is typing.
  function field(name: Field) {
    return {
      value: backend[name] ?? '',
      spellCheck: false,
      autoComplete: 'off',
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => {
        setTyped({ ...typed, [name]: target.value })
        if (name !== 'secret') check({ ...backend, [name]: target.value })
      },
      onBlur: () => leave(name),
      onKeyDown: ({ key }: KeyboardEvent) => key === 'Enter' && leave(name),
    }
  }

  return (
    <SettingsCard
      id="external-backend"
      data-tour="settings-session-backend"
      title={formatMessage(messages.title)}
      description={formatMessage(messages.description)}
    >
      <SwitchRow
        title={formatMessage(messages.useExternalServer)}
        description={formatMessage(messages.useExternalServerDescription)}
        checked={backend.enabled}
        disabled={!isRead}
        failure={failure}
        onChange={(enabled) => save({ ...backend, enabled })}
      />
      {backend.enabled && (
        <SettingsBlock className="flex flex-col gap-4 py-4">
          <FormField
            id="external-url"
            label={formatMessage(messages.serverUrl)}
            hint={formatMessage(messages.serverUrlHelp)}
          >
            {(control) => (
              <>
                <Input
                  {...control}
                  {...field('url')}
                  inputMode="url"
                  placeholder="http://127.0.0.1:3000"
                  aria-invalid={problem !== undefined}
                  className={cn(problem && 'border-qv-err-solid focus-visible:border-qv-err-solid')}
                />
                {problem && (
                  <ErrorLine className="flex items-center gap-1.5">
                    <CircleAlert aria-hidden className="size-3.5 shrink-0" />
                    {formatMessage(messages[problem])}
                  </ErrorLine>
                )}
              </>
            )}
          </FormField>
          <FormField
            id="external-secret"
            label={formatMessage(messages.secretKey)}
            hint={formatMessage(messages.secretKeyHelp)}
          >
            {(control) => (
              <Input
                {...control}
                {...field('secret')}
                type="password"
                placeholder={formatMessage(messages.secretKeyPlaceholder)}
              />
            )}
          </FormField>
          <FormField
            id="external-cert-fingerprint"
            label={formatMessage(messages.certFingerprint)}
            hint={formatMessage(messages.certFingerprintHelp)}
          >
            {(control) => (
              <Input
                {...control}
                {...field('certFingerprint')}
                className="font-mono text-qv-mono"
                placeholder={formatMessage(messages.certFingerprintPlaceholder)}
              />
            )}
          </FormField>
          <p className={cn('px-3 py-2 text-qv-meta', toneOutline.warn, radii.control)}>
            <strong className={cn(fontWeight.semibold, toneText.warn)}>{formatMessage(messages.noteLabel)}</strong>{' '}
            {formatMessage(messages.restartNote)}
          </p>
        </SettingsBlock>
      )}
    </SettingsCard>
  )
}
