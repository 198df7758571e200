import X from 'lucide-react/icons/x'
import * as Primitive from 'radix-ui/dialog'
import * as Portal from 'radix-ui/portal'
import { type ComponentProps, createContext, type ReactNode, use, useState } from 'react'
import { FormattedMessage } from 'react-intl'
import { focusRing, fontWeight, layers, radii, surfaces, transitionColors, typeScale } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { useNoticesPlacedAnew } from '../toast/notices-top.ts'
import { dialogMessages } from './messages.ts'
import { currentOpener } from './opener.ts'

const Dismissal = createContext(() => {})
const Form = createContext<string | undefined>(undefined)

/**
 * The root. `onOpenChange` reports false for Escape, a press outside and the close control. The layer of a dialog that
 * is a form can be found by `data-form`.
 */
export const Dialog = ({ onOpenChange, form, ...rest }: ComponentProps<typeof Primitive.Root> & { form?: string }) => (
  <Form value={form}>
    <Dismissal value={() => onOpenChange?.(false)}>
      <Primitive.Root onOpenChange={onOpenChange} {...rest} />
    </Dismissal>
  </Form>
)

/** Makes a button, with `asChild`, one that dismisses the dialog as Escape does. */
export const DialogClose = Primitive.Close

const Opener = createContext<Element | null>(null)

const OPEN_POPUP = ':is([role=menu], [role=listbox])[data-state=open]'
/** These close a dialog's menu or list, and not the dialog too. It hears of them when the menu is closed already. */
const pressesBesidePopup = new WeakSet<Event>()

/** Notices and the bubble of the guided tour are used while a dialog is open. */
function isAboveDialogs({ target }: Event): boolean {
  if (!(target instanceof Element)) return false
  // A press is judged after its click, and by then the tour's next step may have no such button.
  return !target.isConnected || target.closest('[data-sonner-toast], [data-testid="vesk-tour-bubble"]') !== null
}

/** What exists only while a dialog is open, so its first render still sees who had the focus before. */
function OpenDialog({ children }: { children: ReactNode }) {
  const [opener] = useState(() => currentOpener())
  useNoticesPlacedAnew()
  return <Opener value={opener}>{children}</Opener>
}

/**
 * Puts a dialog above the page, at one stacking level. Menus, lists and dialogs opened from within it are placed
 * in here too, so that they stand above it whatever its level. It waits for its parts to leave with their animation.
 */
export function DialogPortal({ className, children }: { className?: string; children: ReactNode }) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  return (
    <Primitive.Portal>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: it only holds clicks back */}
      <div
        ref={setElement}
        data-slot="dialog-portal"
        // A press in a dialog is none on the row or card that the dialog was opened from.
        onClick={(event) => event.stopPropagation()}
        onPointerDownCapture={({ currentTarget, nativeEvent }) => {
          if (currentTarget.querySelector(OPEN_POPUP)) pressesBesidePopup.add(nativeEvent)
        }}
        className={cn('relative has-[>[data-state=closed]]:animate-qv-wait', layers.overlay, className)}
      >
        <Portal.Provider container={element}>
          <OpenDialog>{children}</OpenDialog>
        </Portal.Provider>
      </div>
    </Primitive.Portal>
  )
}

export function DialogOverlay({ className, ...rest }: ComponentProps<typeof Primitive.Overlay>) {
  return (
    <Primitive.Overlay
      data-slot="dialog-overlay"
      {...rest}
      className={cn(
        'fixed inset-0 bg-qv-scrim data-[state=closed]:animate-qv-fade-out data-[state=open]:animate-qv-fade-in',
        className,
      )}
    />
  )
}

/**
 * The element that holds the focus while a dialog is open, centred and without a look. Margins centre it, not a
 * transform, so that its text stays sharp. On closing, the focus returns to where it was, unless it has gone on.
 */
export function DialogLayer({
  className,
  onCloseAutoFocus,
  onPointerDownOutside,
  ...rest
}: Omit<ComponentProps<typeof Primitive.Content>, 'onKeyDown' | 'onEscapeKeyDown'>) {
  const opener = use(Opener)
  const dismiss = use(Dismissal)
  const dismissByKey = (event: KeyboardEvent) => {
    event.preventDefault()
    // A held key would go on through every dialog below, and an input method uses the key to drop its proposal.
    if (!event.repeat && !event.isComposing) dismiss()
  }
  return (
    <Primitive.Content
      data-form={use(Form)}
      {...rest}
      // The topmost dialog is the one that holds the focus. A layer learns that it is topmost only some renders later.
      onKeyDown={({ key, currentTarget, target, nativeEvent }) => {
        if (key === 'Escape' && currentTarget.contains(target as Node)) dismissByKey(nativeEvent)
      }}
      // For the time in which nothing has the focus, as after a press on a button that went dead.
      onEscapeKeyDown={(event) => {
        event.preventDefault()
        if (!(event.target as Element).closest('[role=dialog]')) dismissByKey(event)
      }}
      onPointerDownOutside={(event) => {
        const press = event.detail.originalEvent
        if (pressesBesidePopup.has(press) || isAboveDialogs(press)) event.preventDefault()
        else onPointerDownOutside?.(event)
      }}
      onCloseAutoFocus={(event) => {
        onCloseAutoFocus?.(event)
        if (event.defaultPrevented) return
        event.preventDefault()
        const focused = document.activeElement
        if (opener?.isConnected && (!focused || focused === document.body)) (opener as HTMLElement).focus()
      }}
      className={cn(
        'fixed inset-0 m-auto h-fit max-w-[calc(100vw-2rem)] outline-none',
        'data-[state=closed]:animate-qv-leave data-[state=open]:animate-qv-enter',
        className,
      )}
    />
  )
}

export function DialogContent({ className, children, ...rest }: ComponentProps<typeof DialogLayer>) {
  return (
    <DialogPortal>
      <DialogOverlay />
      <DialogLayer
        data-slot="dialog-content"
        {...rest}
        className={cn(
          'grid max-h-[calc(100dvh-2rem)] w-[calc(100%-2rem)] gap-4 overflow-y-auto p-6 max-w-[512px]',
          // In a very low window all of it scrolls, and not what is left between the title and the buttons.
          'low:*:flex-none',
          surfaces.overlay,
          typeScale.body,
          className,
        )}
      >
        {children}
        <Primitive.Close
          className={cn(
            'absolute top-4 right-4 p-1 text-text-secondary hover:bg-qv-surface-2 hover:text-text-primary',
            radii.control,
            focusRing,
            transitionColors,
          )}
        >
          <X aria-hidden className="size-4" />
          <span className="sr-only">
            <FormattedMessage {...dialogMessages.close} />
          </span>
        </Primitive.Close>
      </DialogLayer>
    </DialogPortal>
  )
}

export function DialogHeader({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-header"
      {...rest}
      className={cn('flex min-w-0 flex-col gap-1.5 [&>[data-slot=dialog-title]]:pr-8', className)}
    />
  )
}

export function DialogTitle({ className, ...rest }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="dialog-title"
      {...rest}
      className={cn(typeScale.h1, fontWeight.semibold, 'wrap-anywhere', className)}
    />
  )
}

export function DialogDescription({ className, ...rest }: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="dialog-description"
      {...rest}
      className={cn(typeScale.bodyMuted, 'wrap-anywhere', className)}
    />
  )
}

export function DialogFooter({ className, ...rest }: ComponentProps<'div'>) {
  return <div data-slot="dialog-footer" {...rest} className={cn('flex flex-wrap justify-end gap-2', className)} />
}
