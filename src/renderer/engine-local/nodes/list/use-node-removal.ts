import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useIntl } from 'react-intl'
import { refreshNodeStatus } from '../../../serving/nodes/node-status.ts'
import { removeNode } from '../../../serving/nodes/nodes-client.ts'
import { actionFailureText } from '../action-failure-text.ts'
import { type NodeRemovalState, removalOptions } from '../removal/node-removal.ts'
import { toastRefusedRemoval } from '../removal/toast-refused-removal.ts'

export function useNodeRemoval(onRemoved: (nodeId: string) => void) {
  const intl = useIntl()
  const [removal, setRemoval] = useState<NodeRemovalState | null>(null)
  const shown = useRef(removal)
  useEffect(() => {
    shown.current = removal
    return () => {
      shown.current = null
    }
  }, [removal])

  async function confirmRemoval() {
    if (!removal) return
    const { node } = removal
    setRemoval({ ...removal, busy: true })
    const { written, refusals } = await removeNode(node.def.id, removalOptions(removal)).catch((error) => ({
      written: false,
      refusals: [{ code: 'error', message: actionFailureText(intl, error) }],
    }))
    // The dialog may have been closed meanwhile, or opened for another node.
    flushSync(() =>
      setRemoval((open) => (open?.node !== node ? open : written ? null : { ...open, busy: false, refusals })),
    )
    if (!written && shown.current?.node !== node) toastRefusedRemoval(intl, node.def.name, refusals)
    if (!written) return
    onRemoved(node.def.id)
    refreshNodeStatus()
  }

  return { removal, setRemoval, confirmRemoval }
}
