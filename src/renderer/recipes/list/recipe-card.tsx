import Calendar from 'lucide-react/icons/calendar'
import Clock from 'lucide-react/icons/clock'
import Copy from 'lucide-react/icons/copy'
import Download from 'lucide-react/icons/download'
import ExternalLink from 'lucide-react/icons/external-link'
import Link from 'lucide-react/icons/link'
import Pencil from 'lucide-react/icons/pencil'
import Play from 'lucide-react/icons/play'
import Share2 from 'lucide-react/icons/share-2'
import Terminal from 'lucide-react/icons/terminal'
import Trash2 from 'lucide-react/icons/trash-2'
import { useId } from 'react'
import { useIntl } from 'react-intl'
import type { SavedRecipe } from '../../../shared/protocol/recipes.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { formatRecipeDate } from '../../engine-client/recipes/recipes-client.ts'
import { listSchedules } from '../../engine-client/schedules/schedules-client.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../foundation/kit/dropdown-menu.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Skeleton } from '../../foundation/kit/skeleton.tsx'
import { VariantButton, type VariantButtonProps } from '../../foundation/kit/variant-button.tsx'
import { fontWeight, surfaces, tabularNums, toneFill, toneText, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { describeCronInSentence } from '../cron/describe-cron.ts'
import { hasText } from '../editor/form/recipe-form-values.ts'
import { recipesViewMessages as messages } from './messages.ts'

type OnRecipe = (saved: SavedRecipe) => unknown

export interface RecipeActions {
  onSlashCommand: OnRecipe
  onUse: (id: string) => unknown
  onUseInNewWindow: (id: string) => unknown
  onEdit: OnRecipe
  onCopyDeeplink: OnRecipe
  onCopyYaml: OnRecipe
  onExport: OnRecipe
  onSchedule: OnRecipe
  onDelete: OnRecipe
}

const cardClass = cn(
  'flex flex-col gap-x-6 gap-y-3 p-4 [contain-intrinsic-size:auto_88px] [content-visibility:auto] @xl:flex-row @xl:items-start',
  surfaces.card,
)

function CardButton({ label, className, ...button }: VariantButtonProps & { label: string }) {
  return (
    <VariantButton
      variant="outline"
      size="sm"
      aria-label={label}
      title={label}
      {...button}
      className={cn('w-8 px-0 has-[>svg]:px-0 aria-busy:*:not-data-spinner:hidden', className)}
    />
  )
}

export function RecipeCard({ saved, ...actions }: RecipeActions & { saved: SavedRecipe }) {
  const { formatMessage } = useIntl()
  const titleId = useId()
  const { id, recipe, schedule_cron: cron, slash_command: command } = saved
  const jobs = useRead(cron ? ['schedules'] : null, listSchedules).data
  const isPaused = jobs?.some(({ source, paused }) => paused && source === saved.file_path)
  const date = formatRecipeDate(saved.last_modified)
  const isIdle = !hasText(recipe.instructions) && !hasText(recipe.prompt)

  return (
    <article aria-labelledby={titleId} className={cardClass}>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <h2
          id={titleId}
          title={recipe.title}
          className={cn('truncate @xl:max-w-[50vw]', typeScale.h2, fontWeight.semibold)}
        >
          {recipe.title}
        </h2>
        <p className={cn('line-clamp-2 wrap-anywhere', typeScale.bodyMuted)}>{recipe.description}</p>
        {isIdle && <ErrorLine>{formatMessage(messages.nothingToDo)}</ErrorLine>}
        <div
          className={cn(
            'mt-1 flex flex-wrap gap-x-4 gap-y-1 wrap-anywhere [&_svg]:mt-px [&_svg]:size-3.5 [&_svg]:shrink-0',
            typeScale.meta,
          )}
        >
          {date && (
            <p className={cn('flex gap-1.5', tabularNums)}>
              <Calendar aria-hidden />
              {date}
            </p>
          )}
          {cron && (
            <p className={cn('flex gap-1.5', !isPaused && toneText.accent)}>
              <Clock aria-hidden />
              {formatMessage(isPaused ? messages.runsPaused : messages.runs, {
                schedule: describeCronInSentence(cron),
              })}
            </p>
          )}
          {command && <p className="font-mono text-qv-ink-2">{`/${command}`}</p>}
        </div>
      </div>
      <div className="flex shrink-0 flex-wrap items-center gap-1.5">
        <CardButton
          label={formatMessage(command ? messages.editSlashCommand : messages.addSlashCommand)}
          variant={command ? 'default' : 'outline'}
          className="mr-2"
          disabled={isIdle && !command}
          onClick={() => actions.onSlashCommand(saved)}
        >
          <Terminal />
        </CardButton>
        <CardButton
          label={formatMessage(messages.useRecipe)}
          variant="default"
          className={cn(toneFill.accent, surfaces.selectedHover)}
          disabled={isIdle}
          onClick={() => actions.onUse(id)}
        >
          <Play />
        </CardButton>
        <CardButton
          label={formatMessage(messages.openInNewWindow)}
          disabled={isIdle}
          onClick={() => actions.onUseInNewWindow(id)}
        >
          <ExternalLink />
        </CardButton>
        <CardButton label={formatMessage(messages.editRecipe)} onClick={() => actions.onEdit(saved)}>
          <Pencil />
        </CardButton>
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <CardButton label={formatMessage(messages.shareRecipe)}>
              <Share2 />
            </CardButton>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            <DropdownMenuItem onSelect={() => actions.onCopyDeeplink(saved)}>
              <Link />
              {formatMessage(messages.copyDeeplink)}
            </DropdownMenuItem>
            <DropdownMenuItem onSelect={() => actions.onCopyYaml(saved)}>
              <Copy />
              {formatMessage(messages.copyYaml)}
            </DropdownMenuItem>
            <DropdownMenuSeparator />
            <DropdownMenuItem onSelect={() => actions.onExport(saved)}>
              <Download />
              {formatMessage(messages.exportToFile)}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <CardButton
          label={formatMessage(cron ? messages.editSchedule : messages.addSchedule)}
          variant={cron ? 'default' : 'outline'}
          disabled={isIdle && !cron}
          onClick={() => actions.onSchedule(saved)}
        >
          <Clock />
        </CardButton>
        <CardButton
          label={formatMessage(messages.deleteRecipe)}
          variant="ghost"
          className={toneText.err}
          onClick={() => actions.onDelete(saved)}
        >
          <Trash2 />
        </CardButton>
      </div>
    </article>
  )
}

export function RecipeCardSkeleton() {
  return (
    <div className={cardClass}>
      <div className="flex flex-1 flex-col gap-2.5 py-0.5">
        <Skeleton className="h-4 w-2/5" />
        <Skeleton className="h-3.5 w-4/5" />
        <Skeleton className="h-3 w-24" />
      </div>
      <div className="flex gap-1.5">
        {[1, 2, 3, 4, 5].map((place) => (
          <Skeleton key={place} className="size-8" />
        ))}
      </div>
    </div>
  )
}
