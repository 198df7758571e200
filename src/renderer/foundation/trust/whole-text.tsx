import { useIntl } from 'react-intl'
import { radii, surfaces, typeScale } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { closeGaps } from './closed-gaps.ts'
import { wholeTextMessages as messages } from './messages.ts'

/** A text by which somebody decides, with nothing out of sight. Where a long gap was taken out, that is said. */
export function WholeText({ children: text }: { children: string }) {
  const { formatMessage } = useIntl()
  const told = cn('my-0.5 block w-fit px-1.5 font-sans select-none', radii.control, surfaces.inset, typeScale.meta)
  return closeGaps(text).map((part, index) =>
    typeof part === 'string' ? (
      part
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text never move
      <span key={index} data-testid="closed-gap" className={told}>
        {'lines' in part
          ? formatMessage(messages.emptyLines, { count: part.lines })
          : formatMessage(messages.blanks, { count: part.blanks })}
      </span>
    ),
  )
}
