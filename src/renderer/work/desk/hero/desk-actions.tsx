import CalendarClock from 'lucide-react/icons/calendar-clock'
import Pause from 'lucide-react/icons/pause'
import Play from 'lucide-react/icons/play'
import Square from 'lucide-react/icons/square'
import Zap from 'lucide-react/icons/zap'
import { Button } from '../../../foundation/kit/button.tsx'
import type { DeskModel } from '../model/build-desk-model.ts'

export interface DeskControls {
  busy: boolean
  onStart: () => unknown
  onRunOnce?: () => unknown
  onStop: () => unknown
  onTickNow: () => unknown
  onPause: (isPaused: boolean) => unknown
}

export const isTickLive = ({ status, liveness }: DeskModel) => status === 'ticking' && liveness !== 'stopped'

export function DeskActions({ model, controls }: { model: DeskModel; controls: DeskControls }) {
  const { busy, onStart, onRunOnce, onStop, onTickNow, onPause } = controls
  const isLive = isTickLive(model)
  const isPaused = model.status === 'paused'
  const isStale = model.liveness === 'stale'
  return (
    <div data-testid="desk-actions" className="flex max-w-full flex-wrap items-center gap-2">
      {model.liveness === 'stopped' ? (
        <>
          {onRunOnce && (
            <Button wrap icon={<Play />} disabled={busy} onClick={onRunOnce}>
              Run once
            </Button>
          )}
          <Button variant="primary" icon={<CalendarClock />} disabled={busy} onClick={onStart}>
            Start schedule
          </Button>
        </>
      ) : (
        <>
          <Button
            variant={isLive || isPaused || isStale ? 'secondary' : 'primary'}
            icon={<Zap />}
            disabled={busy || isLive}
            onClick={onTickNow}
          >
            Tick now
          </Button>
          <Button
            variant={isPaused ? 'primary' : 'secondary'}
            icon={isPaused ? <Play /> : <Pause />}
            disabled={busy}
            onClick={() => onPause(!isPaused)}
          >
            {isPaused ? 'Resume' : 'Pause'}
          </Button>
          <Button variant={isStale ? 'destructive' : 'secondary'} icon={<Square />} disabled={busy} onClick={onStop}>
            Stop
          </Button>
        </>
      )}
    </div>
  )
}
