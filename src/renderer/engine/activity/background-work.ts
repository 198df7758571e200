import type { IntlShape } from 'react-intl'
import { backgroundWorkMessages, backgroundWorkNamedMessages, backgroundWorkShortMessages } from './messages.ts'
import type { BackgroundWorkKind } from './session-activity.ts'

/** A kind that only the engine knows is shown as it comes. */
export const backgroundWorkLabel = (intl: IntlShape, kind: string) =>
  Object.hasOwn(backgroundWorkMessages, kind)
    ? intl.formatMessage(backgroundWorkMessages[kind as BackgroundWorkKind])
    : kind

export const backgroundWorkShortLabel = (intl: IntlShape, kind: BackgroundWorkKind) =>
  intl.formatMessage(backgroundWorkShortMessages[kind])

/** With the name of the chat for which it is done. */
export const backgroundWorkNamedLabel = (intl: IntlShape, kind: string, name: string) =>
  intl.formatMessage(backgroundWorkNamedMessages.named, { work: backgroundWorkLabel(intl, kind), name })
