import { errorText } from '../../../shared/error-text.ts'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { SettingsBlock } from './settings-card.tsx'

/** Shown instead of a card's list if it can't be read. */
export const ReadErrorBlock = ({ title, error }: { title: string; error: unknown }) => (
  <SettingsBlock className="py-5">
    <ErrorLine>{title}</ErrorLine>
    <p className={cn('wrap-anywhere', typeScale.meta)}>{errorText(error)}</p>
  </SettingsBlock>
)
