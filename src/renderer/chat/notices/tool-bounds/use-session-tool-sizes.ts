import { useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import { listSessionExtensions } from '../../../engine/extensions/session-extensions.ts'
import { listSessionTools } from '../../../engine/tools/session-tools.ts'
import { largestFirst, type SessionToolSizes, toolSetSize } from './tool-sizes.ts'

export type ToolSizesRead =
  { state: 'idle' | 'loading' } | { state: 'failed'; error: string } | ({ state: 'ready' } & SessionToolSizes)

async function measure(sessionId: string): Promise<ToolSizesRead> {
  try {
    const extensions = await listSessionExtensions(sessionId)
    const [all, owned] = await Promise.all([
      listSessionTools(sessionId),
      Promise.all(extensions.map(async ({ name }) => ({ name, tools: await listSessionTools(sessionId, name) }))),
    ])
    const ownedNames = new Set(owned.flatMap(({ tools }) => tools.map(({ name }) => name)))
    return {
      state: 'ready',
      extensions: owned.map(({ name, tools }) => ({ name, ...toolSetSize(tools) })).sort(largestFirst),
      unowned: toolSetSize(all.filter(({ name }) => !ownedNames.has(name))),
      total: toolSetSize(all),
    }
  } catch (error) {
    return { state: 'failed', error: errorText(error) }
  }
}

/** While it measures again, the old figures stay. */
export function useSessionToolSizes(sessionId: string, isWanted: boolean) {
  const [sizes, setSizes] = useState<ToolSizesRead>({ state: 'idle' })
  const asked = useRef(0)
  const reload = useCallback(async () => {
    const mine = ++asked.current
    setSizes((known) => (known.state === 'ready' ? known : { state: 'loading' }))
    const read = await measure(sessionId)
    if (mine === asked.current) setSizes(read)
    return read
  }, [sessionId])
  useEffect(() => {
    if (!isWanted) return
    void reload()
    return () => void asked.current++
  }, [isWanted, reload])
  return { sizes, reload }
}
