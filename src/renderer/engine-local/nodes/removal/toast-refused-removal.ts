import type { IntlShape } from 'react-intl'
import { toastError } from '../../../foundation/toast/toast.ts'
import type { ShownRefusal } from './confirm-with-refusals.tsx'
import { refusalMessages as messages } from './messages.ts'

/** For a removal whose dialog was closed before the answer came. */
export const toastRefusedRemoval = (intl: IntlShape, name: string, refusals: readonly ShownRefusal[]) =>
  toastError(`${intl.formatMessage(messages.refused)}: ${name}`, refusals.map(({ message }) => message).join(' · '))
