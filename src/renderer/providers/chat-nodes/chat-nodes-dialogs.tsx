import { SharedMacsProvider } from '../../serving/macs/macs-provider.tsx'
import type { NodesDialogsProps } from '../models-bar/places.ts'
import { AddChatNodeDialog } from './add-chat-node-dialog.tsx'
import { SaveChatNodesDialog } from './save-chat-nodes-dialog.tsx'

export default function ChatNodesDialogs({ dialog, onClose }: NodesDialogsProps) {
  if (dialog.kind === 'save-strategy') return <SaveChatNodesDialog strategyId={dialog.strategyId} onClose={onClose} />
  return (
    <SharedMacsProvider>
      <AddChatNodeDialog onClose={onClose} />
    </SharedMacsProvider>
  )
}
