import type { LoopTick } from '../../../shared/protocol/loops.ts'

/** Which messages of a chat belong to each tick, as first index and end; null when the tick's first message is gone. */
export function loopTickRanges(
  messageIds: readonly (string | undefined)[],
  ticks: readonly Pick<LoopTick, 'n' | 'firstMessageId'>[],
): { n: number; range: [from: number, end: number] | null }[] {
  const starts = ticks.map(({ firstMessageId }) => messageIds.indexOf(firstMessageId))
  return ticks.map(({ n }, i) => {
    const from = starts[i]!
    if (from < 0) return { n, range: null }
    return { n, range: [from, Math.min(messageIds.length, ...starts.filter((start) => start > from))] }
  })
}
