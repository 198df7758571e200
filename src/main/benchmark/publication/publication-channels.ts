import { handle } from '../../channels'
import { operatorKeyStatus, setOperatorKey, takeOperatorKeyFromEnvironment } from './operator-key'
import { publishBenchmark } from './publish-entry'
import { answerPublishSuggestion } from './publish-suggestion'

export function registerPublicationChannels(): void {
  takeOperatorKeyFromEnvironment()
  handle('benchmark-publish', (_event, request) => publishBenchmark(request))
  handle('benchmark-publish-suggestion', (_event, runKey) => answerPublishSuggestion(runKey))
  handle('benchmark-operator-key-status', operatorKeyStatus)
  handle('benchmark-operator-key-set', (_event, key) => setOperatorKey(key))
}
