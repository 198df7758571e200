import { useEffect, useState } from 'react'
import { createKept } from '../kept-by-chat.ts'
import { droppedRecord, readAttachment } from './attachments/read-attachment.ts'

/** A file that goes with the next message. */
export interface DroppedFile {
  id: string
  /** On disk; empty when it has none, or when it could not be had. */
  path: string
  name: string
  /** As the platform reports it, possibly empty. */
  type: string
  isImage: boolean
  mediaKind?: 'audio' | 'video'
  /** A picture from the clipboard or the file chooser. A message carries a limited number of these. */
  isPasted?: true
  isLoading?: boolean
  error?: string
  dataUrl?: string
}

export type DroppedFiles = readonly DroppedFile[]
export type ChangeDroppedFiles = (update: (files: DroppedFiles) => DroppedFiles) => void

/** What goes with each chat's next message, however it came there. */
export const attachedFiles = createKept<DroppedFiles>([], (files) => files.length > 0, {
  record: 'box',
  name: 'files',
  restored: (files) => files.filter(({ error }) => error === undefined).map(withLoss),
})

/** What goes as data may not have been read, or found no room on the disk. */
const withLoss = (file: DroppedFile): DroppedFile =>
  file.dataUrl || !(file.isImage || file.mediaKind)
    ? file
    : { ...file, isLoading: false, error: file.isImage ? 'Failed to load image' : 'Failed to read file' }

export const changeFilesOf =
  (sessionId: string): ChangeDroppedFiles =>
  (update) =>
    attachedFiles.set(sessionId, update(attachedFiles.get(sessionId)))

/** Adds files that were let go over the page, and reads those that go as data. */
export function addDropped(files: ArrayLike<File> & Iterable<File>, change: ChangeDroppedFiles) {
  if (files.length === 0) return
  const dropped = [...files].map((file) => ({ file, record: droppedRecord(file) }))
  change((known) => [...known, ...dropped.map(({ record }) => record)])
  for (const { file, record } of dropped) void readAttachment(file, record, change)
}

/** Whether somebody holds files over the window, and could let them go here. */
export function useFilesAbove(isSeen: boolean): boolean {
  const [isAbove, setAbove] = useState(false)
  useEffect(() => {
    if (!isSeen) return
    const ending = new AbortController()
    const inTime = { capture: true, signal: ending.signal }
    const gone = () => setAbove(false)
    window.addEventListener(
      'dragenter',
      (event) => setAbove(event.dataTransfer?.types.includes('Files') === true),
      inTime,
    )
    // Going from one element to the next is no leaving.
    window.addEventListener('dragleave', (event) => event.relatedTarget === null && gone(), inTime)
    window.addEventListener('drop', gone, inTime)
    return () => {
      ending.abort()
      setAbove(false)
    }
  }, [isSeen])
  return isAbove
}
