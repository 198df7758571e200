import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { NodesConfig, NodesRead } from '../../../../shared/protocol/nodes.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { ErrorLine } from '../../../foundation/kit/error-line.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { refreshNodeStatus } from '../../../serving/nodes/node-status.ts'
import { refusalsText, writeNodesConfig } from '../../../serving/nodes/nodes-client.ts'
import { actionFailureText } from '../action-failure-text.ts'
import { nodeListMessages as messages } from './messages.ts'

function RemovedPoolNodes({ config }: { config: NodesConfig }) {
  const intl = useIntl()
  const [error, setError] = useState('')
  async function showAgain() {
    const written = writeNodesConfig({ ...config, declined: [] })
    setError(await written.then(refusalsText, (failure) => actionFailureText(intl, failure)))
    refreshNodeStatus()
  }
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
      <p>{intl.formatMessage(messages.removedPoolNodes, { count: config.declined.length })}</p>
      <Button size="sm" data-testid="nodes-show-removed-pool" onClick={showAgain}>
        {intl.formatMessage(messages.showRemovedPoolNodes)}
      </Button>
      {error && <ErrorLine data-testid="nodes-show-removed-pool-failed">{error}</ErrorLine>}
    </div>
  )
}

/** What the list leaves out, and what else the engine has to say of it. */
export function ListNotes({ read: { config, lmStudioHidden, notes } }: { read: NodesRead }) {
  const { formatMessage } = useIntl()
  return (
    <div className={cn('flex flex-col gap-2 wrap-anywhere empty:hidden', typeScale.meta)}>
      {config.declined.length > 0 && <RemovedPoolNodes config={config} />}
      {lmStudioHidden > 0 && (
        <p data-testid="nodes-lmstudio-hidden">{formatMessage(messages.lmStudioHidden, { count: lmStudioHidden })}</p>
      )}
      {[...new Set(notes)].map((note) => (
        <p key={note}>{note}</p>
      ))}
    </div>
  )
}
