import type { Session } from '../world/sessions.ts'
import type { ToolNotice } from './tool-call.ts'
import type { HelperCall } from './turn.ts'

/**
 * Shows on the card of a tool call that a helper has started. The returned `reportCall` reports the helper's own tool
 * calls, and `marlo` belongs in the call's result.
 */
export function announceHelper(helper: Session, notify: ToolNotice) {
  const subagent_id = helper.facts.id
  const report = (type: string, more?: object) =>
    notify('message', { level: 'info', data: { type, subagent_id, ...more } })
  report('subagent_started')
  return {
    reportCall: (tool_call: HelperCall) => report('subagent_tool_request', { tool_call }),
    marlo: { subagent_session_id: subagent_id },
  }
}
