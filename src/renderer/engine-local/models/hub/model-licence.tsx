import ExternalLink from 'lucide-react/icons/external-link'
import { useIntl } from 'react-intl'
import { focusRing, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { openInBrowser } from './hub-urls.ts'
import { licenceMessages as messages } from './messages.ts'
import type { Licence } from './resolve-model-licence.ts'

export const hubLinkClass = cn('cursor-pointer text-left underline underline-offset-2', toneText.accent, focusRing)

export function ModelLicence({ licence, repoId }: { licence: Licence | null; repoId: string }) {
  const { formatMessage } = useIntl()
  if (!licence?.url)
    return (
      <span
        data-testid="model-licence"
        data-kind={licence?.kind}
        className={cn(typeScale.meta, licence && 'text-qv-ink-2')}
      >
        {licence?.label ?? formatMessage(messages.notStated)}
      </span>
    )
  const { label, url, kind } = licence
  return (
    <button
      type="button"
      data-testid="model-licence"
      data-kind={kind}
      title={url}
      aria-label={formatMessage(messages.open, { licence: label, model: repoId, url })}
      onClick={() => void openInBrowser(url)}
      className={cn('text-qv-meta', hubLinkClass)}
    >
      {label}
      <ExternalLink aria-hidden className="ml-1 inline size-3 align-[-1px]" />
    </button>
  )
}
