import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

/** What the person has typed for the compactions of a chat, and not stored yet. */
export interface NoteDraft {
  note?: string
  standing?: boolean
  pin?: string
}

const NOTHING: NoteDraft = {}

const drafts = createStore<Readonly<Record<string, NoteDraft>>>({})

/** It outlives the panel in which it was typed. */
export function useNoteDraft(sessionId: string) {
  const draft = useStore(drafts, (all) => all[sessionId] ?? NOTHING)
  const change = (patch: NoteDraft) => {
    const { [sessionId]: known, ...others } = drafts.get()
    const next = Object.entries({ ...known, ...patch }).filter(([, value]) => value !== undefined)
    drafts.set(next.length > 0 ? { ...others, [sessionId]: Object.fromEntries(next) } : others)
  }
  return { draft, change }
}
