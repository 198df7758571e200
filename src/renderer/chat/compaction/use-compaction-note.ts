import { useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import type { CompactionSteer } from '../../../shared/protocol/compaction.ts'
import {
  announceCompactionNoteChanged,
  readCompactionPreview,
  saveCompactionSteer,
  subscribeCompactionNoteChanged,
} from './compaction-calls.ts'

export type CompactionNoteState =
  | { kind: 'loading' }
  /** With a `readError` the engine cannot read what it has stored. */
  | { kind: 'ready'; steer: CompactionSteer; readError?: string }
  | { kind: 'unreadable'; error: string }

const LOADING: CompactionNoteState = { kind: 'loading' }

async function readNote(sessionId: string) {
  const { steer, steerError } = await readCompactionPreview(sessionId)
  return { steer, readError: steerError ?? undefined }
}

/** The person's note for the compactions of a chat. */
export function useCompactionNote(sessionId: string | undefined) {
  const [state, setState] = useState<CompactionNoteState>(LOADING)
  const [saveError, setSaveError] = useState<string>()
  /** Counts reads and saves: only the newest may say what the note is. */
  const turn = useRef(0)

  const reload = useCallback(async () => {
    if (sessionId === undefined) return
    const mine = ++turn.current
    let next: CompactionNoteState
    try {
      next = { kind: 'ready', ...(await readNote(sessionId)) }
    } catch (error) {
      next = { kind: 'unreadable', error: errorText(error) }
    }
    if (mine === turn.current) setState(next)
  }, [sessionId])

  useEffect(() => {
    setState(LOADING)
    setSaveError(undefined)
    void reload()
    const end = subscribeCompactionNoteChanged((changed) => void (changed === sessionId && reload()))
    return () => {
      end()
      turn.current++
    }
  }, [sessionId, reload])

  /** Whether the change was stored. */
  const save = async (patch: Partial<CompactionSteer>): Promise<boolean> => {
    if (sessionId === undefined) return false
    try {
      const { steer, readError } = state.kind === 'ready' ? state : await readNote(sessionId)
      // A note that cannot be read is not replaced by an empty one with this change.
      if (readError !== undefined) throw new Error(readError)
      const stored = await saveCompactionSteer(sessionId, { ...steer, ...patch })
      turn.current++
      setState({ kind: 'ready', steer: stored })
      setSaveError(undefined)
      announceCompactionNoteChanged(sessionId)
      return true
    } catch (error) {
      setSaveError(errorText(error))
      return false
    }
  }

  return { state, save, saveError, reload }
}
