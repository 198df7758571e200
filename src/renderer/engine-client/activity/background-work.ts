import type { IntlShape } from 'react-intl'
import { backgroundWorkMessages, backgroundWorkNamedMessages, backgroundWorkShortMessages } from './messages.ts'
import type { BackgroundWorkKind } from './session-activity.ts'

/** Returns the label for a kind of background work. If we have no label for it, returns the engine's own name. */
export const backgroundWorkLabel = (intl: IntlShape, kind: string) =>
  Object.hasOwn(backgroundWorkMessages, kind)
    ? intl.formatMessage(backgroundWorkMessages[kind as BackgroundWorkKind])
    : kind

export const backgroundWorkShortLabel = (intl: IntlShape, kind: BackgroundWorkKind) =>
  intl.formatMessage(backgroundWorkShortMessages[kind])

/** Like `backgroundWorkLabel`, but also names the chat that the work is done for. */
export const backgroundWorkNamedLabel = (intl: IntlShape, kind: string, name: string) =>
  intl.formatMessage(backgroundWorkNamedMessages.named, { work: backgroundWorkLabel(intl, kind), name })
