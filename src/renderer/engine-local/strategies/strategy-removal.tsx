import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { NodesConfig, Strategy } from '../../../shared/protocol/nodes.ts'
import { useIsShown } from '../../foundation/kit/use-is-shown.ts'
import { refreshNodeStatus, showWrittenNodes } from '../../serving/nodes/node-status.ts'
import { removeStrategy } from '../../serving/nodes/nodes-client.ts'
import { ConfirmWithRefusals } from '../nodes/removal/confirm-with-refusals.tsx'
import { toastRefusedRemoval } from '../nodes/removal/toast-refused-removal.ts'
import { strategyListMessages as messages } from './messages.ts'
import { usesStrategy } from './selector-values.ts'

/** What a removal needs leave for, and the refusal by which the engine asks for it. */
const CONSENTS = [
  {
    key: 'andNewChatsAuto',
    use: 'forNewChats',
    code: 'strategyIsForNewChats',
    label: messages.removeNewChatsAuto,
    why: messages.removeNewChatsAutoWhy,
    testId: 'strategy-remove-and-auto',
  },
  {
    key: 'andBuildsPool',
    use: 'forBuilds',
    code: 'strategyIsForBuilds',
    label: messages.removeBuildsPool,
    why: messages.removeBuildsPoolWhy,
    testId: 'strategy-remove-and-pool',
  },
] as const

export function StrategyRemoval({
  strategy: { id, name },
  config,
  onRemoved,
  onClose,
}: {
  strategy: Strategy
  config: NodesConfig | undefined
  onRemoved: () => void
  onClose: () => void
}) {
  const intl = useIntl()
  const say = intl.formatMessage
  const [given, setGiven] = useState({ andNewChatsAuto: false, andBuildsPool: false })
  const [refusals, setRefusals] = useState<{ code: string; message: string }[]>([])
  const [busy, setBusy] = useState(false)
  const isOpen = useIsShown()

  function tell(refused: typeof refusals) {
    if (isOpen.current) setRefusals(refused)
    else toastRefusedRemoval(intl, name, refused)
  }

  async function remove() {
    setBusy(true)
    try {
      const result = await removeStrategy(id, given)
      showWrittenNodes(result)
      if (result.written) onRemoved()
      else tell(result.refusals)
    } catch (error) {
      tell([{ code: 'error', message: errorText(error, say(messages.actionFailed)) }])
    }
    setBusy(false)
    refreshNodeStatus()
  }

  const asked = CONSENTS.filter(
    ({ use, code }) => usesStrategy(config?.[use], id) || refusals.some((refusal) => refusal.code === code),
  )
  return (
    <ConfirmWithRefusals
      testIdPrefix="strategy-remove"
      title={say(messages.removeTitle, { name })}
      body={say(messages.removeBody)}
      confirmations={asked.map(({ key, label, why, testId }) => ({
        key,
        label: say(label),
        description: say(why),
        checked: given[key],
        onChange: (checked: boolean) => setGiven({ ...given, [key]: checked }),
        testId,
      }))}
      refusals={refusals.filter((refusal) => !CONSENTS.some(({ code }) => code === refusal.code))}
      busy={busy}
      onConfirm={remove}
      onClose={onClose}
    />
  )
}
