import type { IntlShape } from 'react-intl'
import { leverLabels, wakeKindLabels } from './lever-messages.ts'

/** A lever's name for people, or the engine's own for one that Vesk does not know. */
export const leverLabel = ({ formatMessage }: IntlShape, name: string): string =>
  Object.hasOwn(leverLabels, name) ? formatMessage(leverLabels[name as keyof typeof leverLabels]) : name

export const wakeKindLabel = ({ formatMessage }: IntlShape, kind: string): string =>
  Object.hasOwn(wakeKindLabels, kind) ? formatMessage(wakeKindLabels[kind as keyof typeof wakeKindLabels]) : kind
