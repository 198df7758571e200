import { SERPER_SITE } from '../../../../shared/addresses.ts'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { radii, surfaces, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'

const SERPER = {
  tone: 'ok',
  badge: 'Serper',
  now: 'Searches go through Serper with your saved key.',
  more: 'If the key is rejected or out of credits, a search fails and says so; it does not switch to the browser.',
} as const

const BROWSER = {
  tone: 'accent',
  badge: 'Browser search',
  now: 'No Serper key saved: searches run in the bundled browser, on Yahoo and then Brave Search.',
  more: `To search through Serper instead, create a key at ${SERPER_SITE}, paste it into Search API key below and save. New chats pick it up.`,
} as const

export function SearchEngineNotice({ keySaved }: { keySaved: boolean }) {
  const { tone, badge, now, more } = keySaved ? SERPER : BROWSER
  return (
    <section
      aria-label="Search engine"
      className={cn('flex flex-col items-start gap-1.5 p-3', surfaces.inset, radii.control)}
    >
      <Chip tone={tone}>{badge}</Chip>
      <p className={typeScale.body}>{now}</p>
      <p className="text-qv-meta text-qv-ink-2">{more}</p>
    </section>
  )
}
