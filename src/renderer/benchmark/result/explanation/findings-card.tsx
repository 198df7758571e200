import CircleX from 'lucide-react/icons/circle-x'
import { fontWeight, surfaces, toneFill, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'

/** Lists the problems that the swarm still found when it last checked its own work. */
export const FindingsCard = ({ findings }: { findings: readonly string[] }) => (
  <section data-testid="findings-held" className={cn('overflow-hidden', surfaces.card)}>
    <h3
      className={cn(
        'flex items-start gap-2 px-4 py-2 [&_svg]:size-4 [&_svg]:shrink-0',
        typeScale.zone,
        fontWeight.semibold,
        toneFill.err,
      )}
    >
      <CircleX aria-hidden />
      Findings that held — the gate still saw these when verification ended
    </h3>
    <ul>
      {findings.map((finding) => (
        <li
          key={finding}
          className={cn('border-t border-qv-border px-4 py-2.5 wrap-anywhere whitespace-pre-wrap', typeScale.mono)}
        >
          {finding}
        </li>
      ))}
    </ul>
  </section>
)
