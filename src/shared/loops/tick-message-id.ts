const TICK_MESSAGE_ID = /^looptick_(lp_[0-9a-f]{8})_([1-9]\d*)_([0-9a-f-]+)$/

/** The loop and tick that a user message opened, when its id says so. */
export function parseLoopTickMessageId(id: string): { loopId: string; n: number; uuid: string } | null {
  const [, loopId, n, uuid] = TICK_MESSAGE_ID.exec(id) ?? []
  return loopId && n && uuid ? { loopId, n: Number(n), uuid } : null
}
