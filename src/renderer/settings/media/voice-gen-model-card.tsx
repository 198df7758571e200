import Lock from 'lucide-react/icons/lock'
import { useIntl } from 'react-intl'
import { joinWithDots } from '../../../shared/join-with-dots.ts'
import type { VoiceGenModel } from '../../engine-client/media/voice-gen-client.ts'
import { Chip } from '../../foundation/kit/chip.tsx'
import { fontWeight, surfaces, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { voiceGenSettingsMessages as messages } from './messages.ts'

export function VoiceGenModelCard({ model, isDefault }: { model: VoiceGenModel; isDefault: boolean }) {
  const { formatMessage } = useIntl()
  const { id, available, episodeOk, routes } = model
  const listed = (entries: string[]) => ({ list: entries.join(', ') || formatMessage(messages.none) })
  const remarks = joinWithDots(model.note, model.missing)
  return (
    <li
      data-testid={`voicegen-model-${id}`}
      className={cn('flex flex-col gap-1.5 px-3 py-2.5 wrap-anywhere', surfaces.card)}
    >
      <div className="flex flex-wrap items-center gap-1">
        <span className={cn('mr-1', typeScale.body, fontWeight.medium)}>{model.label}</span>
        <Chip fit>{id}</Chip>
        {isDefault && (
          <Chip tone="accent" icon={<Lock aria-hidden />}>
            {formatMessage(messages.defaultModel)}
          </Chip>
        )}
        <Chip tone={available ? 'ok' : 'err'} title={model.missing}>
          <span data-testid={`voicegen-model-${id}-availability`}>
            {formatMessage(available ? messages.available : messages.unavailable)}
          </span>
        </Chip>
        <Chip tone={episodeOk ? 'secondary' : 'warn'}>
          {formatMessage(episodeOk ? messages.episodeOk : messages.smokeOnly)}
        </Chip>
        {model.commercialOk && <Chip>{formatMessage(messages.commercialOk)}</Chip>}
      </div>
      <p className={typeScale.meta}>
        {joinWithDots(
          model.engine,
          model.licence,
          formatMessage(messages.peak, { gb: model.peakGb }),
          formatMessage(messages.speakers, listed(model.speakers)),
          formatMessage(messages.purposes, listed(model.purposes)),
          routes.length > 0 && formatMessage(messages.routes, listed(routes)),
        )}
      </p>
      {remarks && <p className={typeScale.meta}>{remarks}</p>}
    </li>
  )
}
