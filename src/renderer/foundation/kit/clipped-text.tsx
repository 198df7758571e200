import Maximize2 from 'lucide-react/icons/maximize-2'
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { focusRing } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { RevealTextDialog, type TextContext } from './reveal-text-dialog.tsx'

/** Whether an element's content is cut off: measured again when `watched` (its text) or its size changes. */
export function useIsClipped(element: RefObject<HTMLElement | null>, watched: unknown): boolean {
  const [clipped, setClipped] = useState(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the watched value stands for the content
  useLayoutEffect(() => {
    const node = element.current
    if (!node) return
    const measure = () =>
      setClipped(node.scrollWidth - node.clientWidth > 1 || node.scrollHeight - node.clientHeight > 1)
    // What the browser has not laid out yet it would lay out for this alone. The observer tells when it is.
    if (node.checkVisibility?.({ contentVisibilityAuto: true }) !== false) measure()
    if (typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(measure)
    observer.observe(node)
    return () => observer.disconnect()
  }, [element, watched])

  return clipped
}

type ClippedTextProps = Omit<ComponentProps<'span'>, 'children' | 'prefix'> & {
  text: string
  /** The whole text, when the shown one was shortened already. */
  full?: string
  /** The title of the dialog with the whole text. */
  label: string
  context?: readonly TextContext[]
  mono?: boolean
  prefix?: ReactNode
  /** Replaces the one-line ellipsis, for example by a clamp to several lines. */
  clamp?: string
  hoverTitle?: boolean
  align?: 'center' | 'start'
  testId?: string
}

/** A text that is cut to its room. When something is hidden it becomes a button that shows the whole of it. */
export function ClippedText({
  text,
  full = text,
  label,
  context,
  mono,
  prefix,
  clamp = 'truncate',
  hoverTitle = true,
  align = 'center',
  testId = 'clipped-text',
  onClick,
  onKeyDown,
  className,
  ...rest
}: ClippedTextProps) {
  const cut = useRef<HTMLSpanElement>(null)
  const [open, setOpen] = useState(false)
  const revealable = useIsClipped(cut, text) || full !== text

  const click = (event: MouseEvent<HTMLSpanElement>) => {
    onClick?.(event)
    if (!revealable) return
    event.stopPropagation()
    setOpen(true)
  }

  const press = (event: KeyboardEvent<HTMLSpanElement>) => {
    onKeyDown?.(event)
    if (!revealable || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    setOpen(true)
  }

  const button = revealable && {
    role: 'button',
    tabIndex: 0,
    'aria-haspopup': 'dialog' as const,
    title: hoverTitle ? full : undefined,
  }

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it is a button while it has something to show */}
      <span
        {...rest}
        {...button}
        data-testid={testId}
        data-clipped={revealable}
        onClick={click}
        onKeyDown={press}
        className={cn(
          'group inline-flex max-w-full min-w-0 gap-1',
          align === 'start' ? 'items-start' : 'items-center',
          revealable && `cursor-pointer rounded ${focusRing}`,
          className,
        )}
      >
        <span ref={cut} className={cn('min-w-0', clamp)}>
          {prefix}
          {text}
        </span>
        {revealable && (
          <Maximize2
            aria-hidden
            className={cn('size-3 shrink-0 text-qv-ink-3 group-hover:text-qv-ink', align === 'start' && 'mt-[3px]')}
          />
        )}
      </span>
      {open && (
        <RevealTextDialog label={label} text={full} context={context} mono={mono} onClose={() => setOpen(false)} />
      )}
    </>
  )
}

/** The reveal control alone, for a caller that cuts its text itself and knows that some of it is hidden. */
export function ClippedTextReveal({
  label,
  text,
  context,
  mono,
  className,
}: {
  label: string
  text: string
  context?: readonly TextContext[]
  mono?: boolean
  className?: string
}) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button
        type="button"
        aria-label={label}
        aria-haspopup="dialog"
        onClick={(event) => {
          event.stopPropagation()
          setOpen(true)
        }}
        className={cn(
          'inline-flex size-5 shrink-0 items-center justify-center rounded text-qv-ink-3 hover:text-qv-ink',
          focusRing,
          className,
        )}
      >
        <Maximize2 aria-hidden className="size-3" />
      </button>
      {open && (
        <RevealTextDialog label={label} text={text} context={context} mono={mono} onClose={() => setOpen(false)} />
      )}
    </>
  )
}
