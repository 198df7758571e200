import RotateCcw from 'lucide-react/icons/rotate-ccw'
import { Button } from '../../../foundation/kit/button.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'

/** For a build that is complete and has no score. */
export const RetryScoring = ({ onRetry, isBusy }: { onRetry: () => void; isBusy: boolean }) => (
  <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
    <Button icon={<RotateCcw aria-hidden />} disabled={isBusy} onClick={() => onRetry()}>
      Retry scoring
    </Button>
    <span className={typeScale.bodyMuted}>Uses the saved build. No new model run.</span>
  </div>
)
