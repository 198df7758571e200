import { Card } from '../../foundation/kit/card.tsx'
import type { ToolCallCardProps } from './tool-call-card-props.ts'

export default function ToolCallCard({ toolRequest, toolResponse, isPendingApproval }: ToolCallCardProps) {
  const state = isPendingApproval ? 'Waiting for you' : (toolResponse?.toolResult.status ?? 'Working')
  return (
    <Card data-testid="tool-call-card">
      {toolRequest.toolCall.value.name} · {state}
    </Card>
  )
}
