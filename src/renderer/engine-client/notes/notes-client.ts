import type { Methods } from '../../../shared/protocol/methods.ts'
import type { NoteDelivery } from '../../../shared/protocol/notes.ts'
import { callEngine } from '../extension-client/call-engine.ts'

type DraftAction = Methods['_marlo/unstable/notes/draft']['params']['action']
export type InboxAction = Methods['_marlo/unstable/notes/inbox']['params']['action']

export const readNotes = (sessionId: string) => callEngine('_marlo/unstable/notes/list', { sessionId })

export const readNoteTargets = async (sessionId: string) =>
  (await callEngine('_marlo/unstable/notes/targets', { sessionId })).chats

export const sendNoteDraft = async (sessionId: string, noteId: string, text: string, delivery: NoteDelivery) =>
  (await callEngine('_marlo/unstable/notes/send', { sessionId, noteId, text, delivery })).draft

export const changeNoteDraft = async (sessionId: string, noteId: string, action: DraftAction) =>
  (await callEngine('_marlo/unstable/notes/draft', { sessionId, noteId, action })).draft

export const resolveInboxNote = async (sessionId: string, noteId: string, action: InboxAction) =>
  (await callEngine('_marlo/unstable/notes/inbox', { sessionId, noteId, action })).note

export async function reportNotesShown(sessionId: string, showing: boolean): Promise<void> {
  await callEngine('_marlo/unstable/notes/showing', { sessionId, showing })
}
