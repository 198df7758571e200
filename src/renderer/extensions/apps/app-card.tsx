import AppWindow from 'lucide-react/icons/app-window'
import Download from 'lucide-react/icons/download'
import Play from 'lucide-react/icons/play'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import { useIntl } from 'react-intl'
import { isRetiredChatApp } from '../../../shared/retired-chat-app.ts'
import { textToTitle } from '../../../shared/title-words.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Chip } from '../../foundation/kit/chip.tsx'
import {
  fontWeight,
  radii,
  spacing,
  surfaces,
  toneOutline,
  toneText,
  typeScale,
} from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { launchApp, saveAppFile } from './app-commands.ts'
import type { ListedApp } from './app-entries.ts'
import { appsViewMessages as messages } from './messages.ts'

export function AppCard({ app }: { app: ListedApp }) {
  const { formatMessage } = useIntl()
  const isRetired = isRetiredChatApp(app)
  const download = formatMessage(messages.download)
  return (
    <li data-testid="app-card" className={cn('flex min-w-0 flex-col gap-4', surfaces.card, spacing.card)}>
      {isRetired && (
        <div className={cn('flex gap-2.5 p-3', toneOutline.warn, radii.control)}>
          <TriangleAlert aria-hidden className={cn('mt-0.5 size-4 shrink-0', toneText.warn)} />
          <div>
            <p className={fontWeight.semibold}>{formatMessage(messages.retiredChatApp)}</p>
            <p className={typeScale.bodyMuted}>{formatMessage(messages.retiredChatAppDetail)}</p>
          </div>
        </div>
      )}
      <div className="flex flex-1 gap-3">
        <span className={cn('grid size-10 shrink-0 place-items-center', surfaces.inset, radii.card, toneText.accent)}>
          <AppWindow aria-hidden className="size-5" />
        </span>
        <div className="min-w-0 wrap-anywhere">
          <h2 className={cn('line-clamp-2', typeScale.h2, fontWeight.semibold)}>{textToTitle(app.name)}</h2>
          {app.description && <p className={cn('line-clamp-4', typeScale.bodyMuted)}>{app.description}</p>}
        </div>
      </div>
      <div className="flex items-center gap-2">
        <Chip className="mr-auto">{formatMessage(messages.customApp)}</Chip>
        <Button size="sm" icon={<Play />} disabled={isRetired} onClick={() => launchApp(app)}>
          {formatMessage(messages.launch)}
        </Button>
        <Button
          size="sm"
          iconOnly
          icon={<Download />}
          aria-label={download}
          title={download}
          onClick={() => saveAppFile(app)}
        />
      </div>
    </li>
  )
}
