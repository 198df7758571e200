import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../../shared/error-text.ts'
import { modelShortName } from '../../../../shared/nodes/names.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { setPoolDeviceModel } from '../../../serving/pool/pool-client.ts'
import { noNodeCardMessages as messages } from './messages.ts'

/** Offers to switch a node to the model that its engine is already serving. */
export function ChatWithStep({ nodeId, served, onDone }: { nodeId: string; served: string; onDone: () => void }) {
  const { formatMessage: say } = useIntl()
  const [outcome, setOutcome] = useState<'done' | { error: string }>()
  const model = modelShortName(served)

  async function point() {
    setOutcome(undefined)
    try {
      await setPoolDeviceModel(nodeId, served)
      setOutcome('done')
      onDone()
    } catch (error) {
      setOutcome({ error: errorText(error) })
    }
  }

  if (outcome === 'done')
    return (
      <p data-testid={`no-node-chat-with-done-${nodeId}`} className="text-qv-ok">
        {say(messages.chatWithDone, { model })}
      </p>
    )
  return (
    <>
      <Button variant="primary" wrap title={served} data-testid={`no-node-chat-with-${nodeId}`} onClick={point}>
        {say(messages.chatWith, { model })}
      </Button>
      {outcome && (
        <p data-testid={`no-node-chat-with-error-${nodeId}`} className="text-qv-meta text-qv-err">
          {say(messages.chatWithFailed, { model, error: outcome.error })}
        </p>
      )}
    </>
  )
}
