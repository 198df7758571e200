import type { Messages } from '../../engine/chat/chat-message.ts'

export type DiffLine =
  | { kind: 'add'; text: string; newNo: number }
  | { kind: 'del'; text: string; oldNo: number }
  | { kind: 'ctx'; text: string; oldNo: number; newNo: number }
  | { kind: 'eof'; text: string }

export interface FileDiff {
  path: string
  before: 'file' | 'none' | 'unreadable'
  added: number
  removed: number
  hunks: { oldStart: number; newStart: number; lines: DiffLine[] }[]
}

/** One file that the tools of a chat changed, with every change in its order. */
export interface ChangedFile {
  path: string
  added: number
  removed: number
  edits: { toolCallId: string; diff: FileDiff }[]
}

export interface FileChanges {
  files: ChangedFile[]
  added: number
  removed: number
}

export const fileChangeTotals = (_messages: Messages): FileChanges => ({ files: [], added: 0, removed: 0 })
