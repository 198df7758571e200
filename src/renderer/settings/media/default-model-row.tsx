import ChevronDown from 'lucide-react/icons/chevron-down'
import { useIntl } from 'react-intl'
import { joinWithDots } from '../../../shared/join-with-dots.ts'
import type { ImageGenModel, ModelSet } from '../../engine-client/media/image-gen-client.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Chip } from '../../foundation/kit/chip.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '../../foundation/kit/dropdown-menu.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { SettingsItem } from '../cards/settings-item.tsx'
import { imageGenSettingsMessages as messages } from './messages.ts'

function Availability({ model: { available, missing } }: { model: ImageGenModel }) {
  const { formatMessage } = useIntl()
  return (
    <Chip tone={available ? 'ok' : 'err'} title={missing}>
      {formatMessage(available ? messages.available : messages.notInstalled)}
    </Chip>
  )
}

interface DefaultModelRowProps {
  modelSet: ModelSet<ImageGenModel>
  onChoose: (id: string) => void
}

export function DefaultModelRow({ modelSet: { defaultModel, models }, onChoose }: DefaultModelRowProps) {
  const { formatMessage } = useIntl()
  const chosen = models.find(({ id }) => id === defaultModel)
  const title = formatMessage(messages.defaultModel)
  const label = chosen?.label || defaultModel || formatMessage(messages.noModel)
  return (
    <SettingsItem title={title} hint={formatMessage(messages.defaultModelHint)} tour="imagegen-model-row">
      <div className="flex flex-wrap items-center gap-2">
        <DropdownMenu>
          <DropdownMenuTrigger asChild disabled={models.length === 0}>
            <Button
              data-testid="imagegen-model-trigger"
              aria-label={`${title}: ${label}`}
              className="w-64 max-w-full justify-between"
            >
              <span className="truncate">{label}</span>
              <ChevronDown aria-hidden className="text-qv-ink-3" />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="start" className="w-96 max-w-(--radix-dropdown-menu-content-available-width)">
            <DropdownMenuRadioGroup value={defaultModel} onValueChange={onChoose}>
              {models.map((model) => (
                <DropdownMenuRadioItem key={model.id} value={model.id} data-testid={`imagegen-model-${model.id}`}>
                  <span className="flex min-w-0 flex-1 flex-col gap-0.5 wrap-anywhere">
                    <span className="flex items-start justify-between gap-2">
                      {model.label}
                      <Availability model={model} />
                    </span>
                    <span className="text-qv-meta text-qv-ink-2">{joinWithDots(model.licence, model.note)}</span>
                  </span>
                </DropdownMenuRadioItem>
              ))}
            </DropdownMenuRadioGroup>
          </DropdownMenuContent>
        </DropdownMenu>
        {chosen && <Availability model={chosen} />}
        {chosen?.commercialOk && <Chip>{formatMessage(messages.commercialOk)}</Chip>}
      </div>
      {chosen && (
        <p data-testid="imagegen-model-licence" className={cn('wrap-anywhere', typeScale.meta)}>
          {joinWithDots(chosen.licence, chosen.note, chosen.missing)}
        </p>
      )}
    </SettingsItem>
  )
}
