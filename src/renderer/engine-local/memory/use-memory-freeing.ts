import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { effectiveNeverTouch } from '../../../shared/memory/never-touch.ts'
import type { MemoryFreeRequest, MemoryFreeResult } from '../../../shared/protocol/mlx-engine/memory.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { readMemoryHolders, readUserNeverTouch, requestMemoryFree } from './memory-free-client.ts'

interface Protection {
  neverTouch: string[]
  /** Why the person's own entries are missing from it. Nothing of theirs may be touched then. */
  unreadReason?: string
}

const readProtection = (): Promise<Protection> =>
  readUserNeverTouch().then(
    (own) => ({ neverTouch: effectiveNeverTouch(own) }),
    (error) => ({ neverTouch: effectiveNeverTouch([]), unreadReason: errorText(error) }),
  )

/** What holds one Mac's memory, and the one freeing at a time that changes it. */
export function useMemoryFreeing(nodeId: string | null | undefined, fitModelId: string | null | undefined) {
  const { data: protection, again: readProtectionAgain } = useRead(['memory-free', 'protection'], readProtection)
  const neverTouch = protection?.neverTouch
  const measured = useRead(
    neverTouch ? ['memory-holders', nodeId ?? null, fitModelId ?? null, neverTouch] : null,
    async () => {
      const holders = await readMemoryHolders({ nodeId, fitModelId, neverTouch })
      if (!holders.totalBytes) throw new Error('The engine did not report how much memory there is.')
      return holders
    },
    { keepsEarlier: true },
  )
  const [result, setResult] = useState<MemoryFreeResult>()
  const [unfreed, setUnfreed] = useState<{ error: unknown }>()
  const [busyId, setBusyId] = useState<string>()

  const runMemoryFree = async (id: string, request: MemoryFreeRequest, onAnswer?: () => void) => {
    setBusyId(id)
    try {
      setResult(await requestMemoryFree({ ...request, nodeId, fitModelId, neverTouch: neverTouch ?? [] }))
      setUnfreed(undefined)
      onAnswer?.()
      await measured.again()
    } catch (error) {
      setUnfreed({ error })
    }
    setBusyId(undefined)
  }

  const failure = unfreed
    ? ({ kind: 'freeFailed', reason: errorText(unfreed.error) } as const)
    : measured.error !== undefined && ({ kind: 'readFailed', reason: errorText(measured.error) } as const)

  return {
    holders: measured.data,
    result,
    failure,
    busyId,
    neverTouch: neverTouch ?? [],
    unreadReason: protection?.unreadReason,
    readProtectionAgain,
    runMemoryFree,
  }
}
