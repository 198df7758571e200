import type { IntlShape } from 'react-intl'
import { formatGiB } from '../../../../shared/figures/memory.ts'
import { modelShortName } from '../../../../shared/nodes/names.ts'
import type { MemoryFit } from '../../../../shared/protocol/mlx-engine/status.ts'
import { restoreMessages as messages } from './messages.ts'
import type { RestoreReason, RestoreWhat, ServingRestoreState } from './restore-state.ts'

function shortfallText({ formatMessage }: IntlShape, { shortBytes, needBytes, budgetBytes }: MemoryFit): string {
  if (!shortBytes) return formatMessage(messages.notEnoughMemoryPlain)
  const short = formatGiB(shortBytes)
  // If the engine leaves out a figure, it's 0 here. So only trust a budget of 0 if all of the needed memory is missing.
  return needBytes > 0 && (budgetBytes > 0 || shortBytes >= needBytes)
    ? formatMessage(messages.notEnoughMemory, { need: formatGiB(needBytes), free: formatGiB(budgetBytes), short })
    : formatMessage(messages.notEnoughMemoryShort, { short })
}

function reasonText(intl: IntlShape, reason: RestoreReason): string {
  switch (reason.code) {
    case 'said':
      return reason.text
    case 'linkDown':
      return intl.formatMessage(messages.linkDown, { detail: reason.detail })
    case 'stoppedEarly':
      return intl.formatMessage(messages.stoppedEarly)
    case 'portHeld':
      return intl.formatMessage(messages.portTaken, { port: String(reason.port) })
    case 'gate':
      return shortfallText(intl, reason.fit)
  }
}

const messageValues = ({ formatMessage }: IntlShape, { kind, modelId, peerName }: RestoreWhat) => ({
  kind,
  model: modelShortName(modelId),
  peer: peerName || formatMessage(messages.otherMac),
})

export function describeRestoreState(intl: IntlShape, state: ServingRestoreState): string | null {
  const { formatMessage } = intl
  if (state.phase === 'idle') return null
  if (state.phase === 'restoring')
    return state.waitingOn
      ? formatMessage(messages.waitingPrevious, { node: state.waitingOn })
      : formatMessage(messages.restoring, messageValues(intl, state.what))
  const reason = reasonText(intl, state.reason)
  return state.what
    ? formatMessage(messages.failed, { ...messageValues(intl, state.what), reason })
    : formatMessage(messages.unreadable, { reason })
}
