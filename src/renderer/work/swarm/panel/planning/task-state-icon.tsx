import Ban from 'lucide-react/icons/ban'
import Check from 'lucide-react/icons/check'
import Circle from 'lucide-react/icons/circle'
import Lightbulb from 'lucide-react/icons/lightbulb'
import OctagonMinus from 'lucide-react/icons/octagon-minus'
import SkipForward from 'lucide-react/icons/skip-forward'
import X from 'lucide-react/icons/x'
import type { ComponentType } from 'react'
import { Spinner } from '../../../../foundation/kit/spinner.tsx'
import { toneText } from '../../../../foundation/look/class-maps.ts'
import { cn } from '../../../../foundation/look/cn.ts'
import type { PhaseTodoState } from '../../phase-records.ts'
import { underscoresToSpaces } from '../../texts/join-texts.ts'

type Sign = [Icon: ComponentType<{ className?: string; 'aria-hidden'?: boolean }>, color: string]

const dimClass = 'text-qv-ink-3'
const STATE_ICONS: Record<PhaseTodoState | 'interrupted', Sign> = {
  running: [Spinner, toneText.warn],
  done: [Check, toneText.ok],
  unverified: [Check, toneText.stopped],
  failed: [X, toneText.err],
  judge_failed: [X, toneText.warn],
  blocked: [Ban, dimClass],
  skipped: [SkipForward, toneText.stopped],
  advisory: [Lightbulb, toneText.accent],
  pending: [Circle, dimClass],
  interrupted: [OctagonMinus, toneText.stopped],
}

export function TaskStateIcon({ state }: { state: PhaseTodoState | 'interrupted' }) {
  const [Icon, color] = STATE_ICONS[state] ?? STATE_ICONS.pending
  return (
    <span role="img" aria-label={underscoresToSpaces(state)} className="inline-flex shrink-0">
      <Icon aria-hidden className={cn('size-3.5', color)} />
    </span>
  )
}
