import Gauge from 'lucide-react/icons/gauge'
import { Chip } from '../../../../foundation/kit/chip.tsx'
import { HintTooltip } from '../lanes/hint-tooltip.tsx'
import { confidenceHeadline, confidenceToneAtFloor } from './confidence-texts.ts'

export const PlanConfidenceChip = ({ value, floor }: { value: number; floor: number | null }) => (
  <HintTooltip
    label={`Planner confidence in how it broke this app down — ${value}/100. ${confidenceHeadline(value, floor)}.`}
  >
    <span className="inline-flex">
      <Chip tone={confidenceToneAtFloor(value, floor)} icon={<Gauge />}>
        {`conf ${value}`}
      </Chip>
    </span>
  </HintTooltip>
)
