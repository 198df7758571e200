import type { IntlShape } from 'react-intl'
import { backgroundWorkMessages, backgroundWorkNamedMessages, backgroundWorkShortMessages } from './messages.ts'
import type { BackgroundWorkKind } from './session-activity.ts'

export const backgroundWorkLabel = (intl: IntlShape, kind: BackgroundWorkKind) =>
  intl.formatMessage(backgroundWorkMessages[kind])

export const backgroundWorkShortLabel = (intl: IntlShape, kind: BackgroundWorkKind) =>
  intl.formatMessage(backgroundWorkShortMessages[kind])

/** With the name of the chat for which it is done. */
export const backgroundWorkNamedLabel = (intl: IntlShape, kind: BackgroundWorkKind, name: string) =>
  intl.formatMessage(backgroundWorkNamedMessages.named, { work: backgroundWorkLabel(intl, kind), name })
