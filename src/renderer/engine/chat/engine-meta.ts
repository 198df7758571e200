import { isRecord } from '../../../shared/is-record.ts'
import { EngineMeta } from '../../../shared/protocol/engine-meta.ts'
import { any, number, object, optional, record, string, union } from '../../../shared/protocol/schema.ts'
import { fittingMembers } from '../../../shared/protocol/validate.ts'
import type { MessageMetadata, ToolCallNotification } from './chat-message.ts'

type Meta = Record<string, unknown> | null | undefined

/** The engine's own data in a message's `_meta`; what is not of its type counts as absent. */
export const readEngineMeta = (meta: Meta): Partial<EngineMeta> =>
  isRecord(meta?.marlo) ? fittingMembers(EngineMeta, meta.marlo) : {}

/** What it says about a message that starts with this piece. */
export const originOf = ({
  steer,
  sender,
  providerError,
  inference,
}: Partial<EngineMeta>): Partial<MessageMetadata> => ({
  ...(steer && { steer }),
  ...(sender && { sender }),
  ...(providerError && { providerError }),
  ...(inference && { inference }),
})

export function toolMetaOf(meta: Meta) {
  const { toolCall, toolTitleFromModel } = readEngineMeta(meta)
  return { ...toolCall, titleFromModel: toolTitleFromModel === true }
}

const notices = {
  message: { method: 'notifications/message', params: record({ level: string, data: any, logger: optional(string) }) },
  progress: {
    method: 'notifications/progress',
    params: record({
      progressToken: union(string, number),
      progress: number,
      total: optional(number),
      message: optional(string),
    }),
  },
  platform_event: { method: 'platform_event', params: object },
}

/** What a running tool's extension tells, when the update carries it and it is whole. */
export function toolNotificationOf(toolCallId: string, meta: Meta): ToolCallNotification | undefined {
  const { toolNotification } = readEngineMeta(meta)
  if (!toolNotification) return
  const { method, params: schema } = notices[toolNotification.type]
  const { params } = fittingMembers(record({ params: schema }), toolNotification)
  return params && { type: 'Notification', request_id: toolCallId, message: { method, params } }
}
