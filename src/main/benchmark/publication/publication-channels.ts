import { handle } from '../../channels.ts'
import { operatorKeyStatus, setOperatorKey, takeOperatorKeyFromEnvironment } from './operator-key.ts'
import { publishBenchmark } from './publish-entry.ts'
import { answerPublishSuggestion } from './publish-suggestion.ts'

export function registerPublicationChannels(): void {
  takeOperatorKeyFromEnvironment()
  handle('benchmark-publish', (_event, request) => publishBenchmark(request))
  handle('benchmark-publish-suggestion', (_event, runKey) => answerPublishSuggestion(runKey))
  handle('benchmark-operator-key-status', operatorKeyStatus)
  handle('benchmark-operator-key-set', (_event, key) => setOperatorKey(key))
}
