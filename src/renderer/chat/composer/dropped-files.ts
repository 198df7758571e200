import { type DragEvent, useState } from 'react'

/** A file that was dropped or chosen. */
export interface DroppedFile {
  id: string
  /** On disk; empty when it could not be had. */
  path: string
  name: string
  /** As the platform reports it, possibly empty. */
  type: string
  isImage: boolean
  mediaKind?: 'audio' | 'video'
  isLoading?: boolean
  error?: string
  dataUrl?: string
}

/** The files that were dropped on one part of the page, which spreads the two handlers over its element. */
export function useDroppedFiles() {
  const [droppedFiles, setDroppedFiles] = useState<readonly DroppedFile[]>([])
  return {
    droppedFiles,
    setDroppedFiles,
    handleDrop: (event: DragEvent) => event.preventDefault(),
    handleDragOver: (event: DragEvent) => event.preventDefault(),
  }
}
