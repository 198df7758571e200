import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { Introduction } from './connect-app.ts'
import {
  type AppMode,
  type DisplayMode,
  effectiveModesOf,
  INLINE_HEIGHT,
  modesToAskFor,
  modeToTell,
} from './display-modes.ts'
import { usePipOffset } from './use-pip-offset.ts'

/** For so long after its return an app still reports the size that it had elsewhere. */
const SETTLING_MS = 300

/** What a fullscreen app hides. Whoever tabbed there would type into a chat that they do not see. */
const COVERED = '#root :not([data-mode=fullscreen], [data-mode=fullscreen] *, [role=dialog] *, [data-sonner-toaster] *)'

const ENTRIES: Record<AppMode, { from: Keyframe; duration: number }> = {
  pip: { from: { scale: 0.85, translate: '12px -12px' }, duration: 200 },
  fullscreen: { from: { scale: 0.95 }, duration: 200 },
  inline: { from: { scale: 1.03 }, duration: 180 },
}

function animateEntry(element: HTMLElement, mode: DisplayMode) {
  if (mode === 'standalone' || matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const { from, duration } = ENTRIES[mode]
  return element.animate([{ ...from, opacity: 0, offset: 0 }], { duration, easing: 'cubic-bezier(0.2, 0, 0, 1)' })
}

export type McpAppDisplay = ReturnType<typeof useMcpAppDisplayMode>

/** Where an app is shown, and how it gets from one place to the other. */
export function useMcpAppDisplayMode(
  displayMode: DisplayMode,
  onDisplayModeChange: ((mode: AppMode) => void) | undefined,
  container: RefObject<HTMLElement | null>,
) {
  const [mode, setMode] = useState(displayMode)
  const [app, setApp] = useState({ title: '', effectiveModes: [] as AppMode[] })
  const [inlineHeight, setInlineHeight] = useState(INLINE_HEIGHT)
  const exitButton = useRef<HTMLButtonElement>(null)
  const shown = useRef({ mode, since: Number.NEGATIVE_INFINITY })
  const pip = usePipOffset(mode === 'pip')

  useEffect(() => setMode(displayMode), [displayMode])

  const changeDisplayMode = (next: AppMode) => {
    setMode(next)
    onDisplayModeChange?.(next)
  }

  useLayoutEffect(() => {
    if (shown.current.mode === mode) return
    shown.current = { mode, since: performance.now() }
    const element = container.current!
    if (mode === 'fullscreen') exitButton.current?.focus()
    // The button that was pressed is gone with its mode.
    else if (document.activeElement === document.body) element.focus({ preventScroll: true })
    const animation = animateEntry(element, mode)
    return () => animation?.cancel()
  }, [mode, container])

  const leaveOnEscape = useEffectEvent((event: KeyboardEvent) => {
    // A dialog above the app takes the key first, and the app's chat may be hidden behind another.
    if (event.key !== 'Escape' || event.defaultPrevented || !container.current?.checkVisibility()) return
    event.preventDefault()
    changeDisplayMode('inline')
  })
  const keepFocusInSight = useEffectEvent(({ target }: FocusEvent) => {
    if ((target as Element).matches(COVERED)) exitButton.current?.focus()
  })
  useEffect(() => {
    if (mode !== 'fullscreen') return
    const ending = new AbortController()
    document.addEventListener('keydown', (event) => leaveOnEscape(event), ending)
    document.addEventListener('focusin', (event) => keepFocusInSight(event), ending)
    return () => ending.abort()
  }, [mode])

  return {
    ...app,
    mode,
    inlineHeight,
    pip,
    exitButton,
    changeDisplayMode,
    onIntroduction: ({ title, declaredModes }: Introduction) =>
      setApp({ title, effectiveModes: effectiveModesOf(declaredModes) }),
    onModeRequest: (wanted: AppMode): AppMode => {
      if (mode === 'standalone' || !modesToAskFor(app.effectiveModes).includes(wanted)) return modeToTell(mode)
      changeDisplayMode(wanted)
      return wanted
    },
    onEscape: () => {
      if (mode === 'fullscreen') changeDisplayMode('inline')
    },
    onHeight: (height: number) => {
      const isSettled = performance.now() - shown.current.since >= SETTLING_MS
      if (mode === 'inline' && height > 0 && isSettled) setInlineHeight(Math.ceil(height))
    },
  }
}
