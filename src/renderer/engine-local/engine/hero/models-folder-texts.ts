import type { IntlShape } from 'react-intl'
import { joinSentences } from '../../../../i18n/join-sentences.ts'
import type { ModelFolderRead } from '../../../../shared/protocol/mlx-engine/models.ts'
import type { MacFacts } from '../../../serving/macs/mac-facts.ts'
import { modelsFolderMessages as messages } from './messages.ts'

type Listing = Pick<MacFacts, 'models' | 'modelsError' | 'modelsSlow' | 'modelsUnreadable'>

export const shortFolderPaths = (folders: readonly ModelFolderRead[]) =>
  folders.map(({ path }) => path.split('/').filter(Boolean).slice(-2).join('/')).join(', ')

export function mountPickerPlaceholder(
  { formatMessage }: IntlShape,
  { models, modelsError, modelsSlow }: Listing,
): string {
  if (!models)
    return modelsError
      ? formatMessage(messages.folderUnread, { error: modelsError })
      : formatMessage(messages.folderReading)
  if (models.length > 0) return formatMessage(messages.pickModel)
  if (modelsSlow.length === 0) return formatMessage(messages.folderEmpty)
  return formatMessage(messages.folderSlow, { folders: shortFolderPaths(modelsSlow) })
}

/** Empty when every folder has answered. */
export function modelsFolderNote(intl: IntlShape, { modelsSlow: slow, modelsUnreadable }: Listing): string {
  const { formatMessage } = intl
  const seconds = Math.round(Math.max(...slow.map(({ waitedMs }) => waitedMs)) / 1000)
  return joinSentences(intl, [
    slow.length > 0 &&
      formatMessage(messages.folderSlowNote, { folders: shortFolderPaths(slow), seconds: String(seconds) }),
    slow.some(({ fromLastRead }) => fromLastRead) && formatMessage(messages.folderLastRead),
    ...modelsUnreadable.map((folder) =>
      formatMessage(messages.folderFailed, {
        folder: shortFolderPaths([folder]),
        error: folder.error || formatMessage(messages.folderNoReason),
      }),
    ),
  ])
}
