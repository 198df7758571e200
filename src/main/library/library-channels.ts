import { errorText } from '../../shared/error-text.ts'
import { handleRequest } from '../channels.ts'
import { mainLog } from '../log/main-log.ts'
import { readGeneratedImage, readVoiceTake } from './generated-takes.ts'
import { deleteMemory, editMemory, listMemories } from './memories.ts'

/** Returns null for any error, because pages simply leave out an image or a recording that isn't available. */
async function nullOnError<T>(failure: string, take: Promise<T>): Promise<T | null> {
  try {
    return await take
  } catch (error) {
    mainLog.error(failure, errorText(error))
    return null
  }
}

export function registerLibraryChannels(): void {
  handleRequest('list-memories', (_event, workingDir) => listMemories(workingDir))
  handleRequest('edit-memory', (_event, edit) => {
    editMemory(edit)
    return true
  })
  handleRequest('delete-memory', (_event, deletion) => {
    deleteMemory(deletion)
    return true
  })
  handleRequest('imagegen-read-image', (_event, path, maxWidth) =>
    nullOnError('[Main] imagegen-read-image failed:', readGeneratedImage(path, maxWidth)),
  )
  handleRequest('voicegen-read-take', (_event, path) =>
    nullOnError('[Main] voicegen-read-take failed:', readVoiceTake(path)),
  )
}
