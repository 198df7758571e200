import { useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { effectiveNeverTouch } from '../../../shared/memory/never-touch.ts'
import type { MemoryFreeRequest, MemoryFreeResult, MemoryHolders } from '../../../shared/protocol/mlx-engine/memory.ts'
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
  const [protection, setProtection] = useState<Protection>()
  const [holders, setHolders] = useState<MemoryHolders>()
  const [result, setResult] = useState<MemoryFreeResult>()
  const [failure, setFailure] = useState<{ kind: 'readFailed' | 'freeFailed'; reason: string }>()
  const [busyId, setBusyId] = useState<string>()
  const newestMeasure = useRef(0)
  const neverTouch = protection?.neverTouch

  const readProtectionAgain = useCallback(() => readProtection().then(setProtection), [])
  useEffect(() => void readProtectionAgain(), [readProtectionAgain])

  const measure = useCallback(async () => {
    if (!neverTouch) return
    const asked = ++newestMeasure.current
    try {
      const answer = await readMemoryHolders({ nodeId, fitModelId, neverTouch })
      if (asked !== newestMeasure.current) return
      if (!answer.totalBytes) throw new Error('The engine did not report how much memory there is.')
      setHolders(answer)
      setFailure(undefined)
    } catch (error) {
      if (asked === newestMeasure.current) setFailure({ kind: 'readFailed', reason: errorText(error) })
    }
  }, [nodeId, fitModelId, neverTouch])
  useEffect(() => void measure(), [measure])

  const runMemoryFree = async (id: string, request: MemoryFreeRequest, onAnswer?: () => void) => {
    setBusyId(id)
    try {
      setResult(await requestMemoryFree({ ...request, nodeId, fitModelId, neverTouch: neverTouch ?? [] }))
      setFailure(undefined)
      onAnswer?.()
      await measure()
    } catch (error) {
      setFailure({ kind: 'freeFailed', reason: errorText(error) })
    }
    setBusyId(undefined)
  }

  return {
    holders,
    result,
    failure,
    busyId,
    neverTouch: neverTouch ?? [],
    unreadReason: protection?.unreadReason,
    readProtectionAgain,
    runMemoryFree,
  }
}
