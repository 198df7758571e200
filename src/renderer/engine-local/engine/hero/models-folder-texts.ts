import type { ModelFolderRead } from '../../../../shared/protocol/mlx-engine/models.ts'
import type { MacFacts } from '../../../serving/macs/mac-facts.ts'

type Listing = Pick<MacFacts, 'models' | 'modelsError' | 'modelsSlow' | 'modelsUnreadable'>

export const shortFolderPaths = (folders: readonly ModelFolderRead[]) =>
  folders.map(({ path }) => path.split('/').filter(Boolean).slice(-2).join('/')).join(', ')

export function mountPickerPlaceholder({ models, modelsError, modelsSlow }: Listing): string {
  if (!models) return modelsError ? `The models folder could not be read: ${modelsError}` : 'Reading the models folder…'
  if (models.length > 0) return 'Pick a model to mount'
  if (modelsSlow.length === 0) return 'No models in the models folder yet'
  return `Still reading ${shortFolderPaths(modelsSlow)} (slow to answer); models show here as it answers`
}

/** Empty when every folder has answered. */
export function modelsFolderNote({ modelsSlow: slow, modelsUnreadable }: Listing): string {
  const seconds = Math.round(Math.max(...slow.map(({ waitedMs }) => waitedMs)) / 1000)
  return [
    slow.length > 0 &&
      `Still reading ${shortFolderPaths(slow)} (${seconds} s so far, often a slow network share). You can pick from the rest now; the list fills in as it answers.`,
    slow.some(({ fromLastRead }) => fromLastRead) && 'Its models are shown as last read.',
    ...modelsUnreadable.map(
      (folder) => `Could not read ${shortFolderPaths([folder])}: ${folder.error || 'no reason given'}.`,
    ),
  ]
    .filter(Boolean)
    .join(' ')
}
