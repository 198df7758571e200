import CircleOff from 'lucide-react/icons/circle-off'

/** Stands with a control that is off and disabled because its key is among the engine's `ignoredSettings`. */
export const IgnoredLine = () => (
  <p className="flex items-center gap-1.5 text-qv-meta text-qv-ink-2">
    <CircleOff aria-hidden className="size-3 shrink-0" />
    This engine does not act on this setting.
  </p>
)
