import { basename } from 'node:path'
import { crossNoteOpening } from '../../../src/shared/engine-words.ts'
import type { InboxNote, NoteDelivery, NoteDraft, NoteReadHow } from '../../../src/shared/protocol/notes.ts'
import type { Session } from '../world/sessions.ts'
import type { World } from '../world/world.ts'

/** A chat as it was when a note named it. The note can outlive it. */
export interface NamedChat {
  sessionId: string
  name: string
  workingDir: string
}

/** One note, which its sender sees as a draft and its target, once it is sent, in its inbox. */
export interface Note {
  id: string
  from: NamedChat
  to?: NamedChat
  toQuery: string
  resolution: NoteDraft['resolution']
  /** The ids of the chats that the words matched, if several did. */
  candidates: string[]
  text: string
  createdAt: string
  sent?: Sending
}

export interface Sending {
  at: string
  delivery: NoteDelivery
  status: InboxNote['status']
  offerWhenIdle: boolean
  /** When it was read or dismissed. */
  closedAt?: string
  how?: NoteReadHow
}

export type SentNote = Note & Required<Pick<Note, 'to' | 'sent'>>

/** The oldest first. */
export const keptNotes = (world: World) => world.part<{ notes: Note[] }>('notes', () => ({ notes: [] }))

export const isSent = (note: Note): note is SentNote => note.sent !== undefined && note.to !== undefined

export const isClosed = ({ sent }: SentNote) => sent.status === 'delivered' || sent.status === 'dismissed'

export const namedChat = ({ facts }: Session): NamedChat => ({
  sessionId: facts.id,
  name: facts.title ?? facts.recipe?.title ?? 'New Chat',
  workingDir: facts.cwd,
})

export const folderOf = ({ workingDir }: NamedChat) => basename(workingDir) || workingDir

/** The user message that carries a note into its chat. */
export const messageOf = ({ id, from, text }: Note) => ({
  messageId: `crossnote_${id}`,
  prompt: `${crossNoteOpening(from.name)}${folderOf(from)}):\n\n${text}`,
})
