import Repeat from 'lucide-react/icons/repeat'
import type { ComponentProps } from 'react'
import { useIntl } from 'react-intl'
import { focusRing, fontWeight, tabularNums, toneFill } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import type { TonedText } from './loop-texts.ts'
import { loopPillMessages as messages } from './messages.ts'

/** Describes the state of the loop in a few words. Clicking the button shows all details. */
export function LoopPillButton({ view, className, ...rest }: ComponentProps<'button'> & { view: TonedText }) {
  const { formatMessage } = useIntl()
  return (
    <button
      {...rest}
      type="button"
      data-tone={view.tone}
      title={view.label}
      aria-label={formatMessage(messages.open, { label: view.label })}
      className={cn(
        'inline-flex min-w-0 items-center gap-1.5 text-qv-meta [&_svg]:shrink-0',
        fontWeight.semibold,
        tabularNums,
        toneFill[view.tone],
        focusRing,
        className,
      )}
    >
      <Repeat aria-hidden />
      <span className="truncate">{view.label}</span>
    </button>
  )
}
