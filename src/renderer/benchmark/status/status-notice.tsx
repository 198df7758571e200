import Check from 'lucide-react/icons/check'
import CircleStop from 'lucide-react/icons/circle-stop'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import X from 'lucide-react/icons/x'
import type { ReactNode } from 'react'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { fontWeight, radii, type Tone, toneFill } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

const icons: Record<Tone, ReactNode> = {
  ok: <Check aria-hidden />,
  warn: <TriangleAlert aria-hidden />,
  err: <X aria-hidden />,
  stopped: <CircleStop aria-hidden />,
  accent: <Spinner />,
  secondary: null,
}

/** A one-line status message. */
export const StatusNotice = ({ tone, children }: { tone: Tone; children: ReactNode }) => (
  <div
    role="status"
    data-testid="tone-band"
    data-tone={tone}
    className={cn(
      'flex items-start gap-2 px-3 py-2 text-qv-body [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0',
      fontWeight.medium,
      radii.control,
      toneFill[tone],
    )}
  >
    {icons[tone]}
    <div className="min-w-0 flex-1 wrap-anywhere">{children}</div>
  </div>
)

/** Returns the tone that fits a sentence about a run. */
export function statusTextTone(text: string): Tone {
  if (/failed|did not finish/i.test(text)) return 'err'
  if (/cancelled/i.test(text)) return 'stopped'
  return /complete|published/i.test(text) ? 'ok' : 'accent'
}
