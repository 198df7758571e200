import { handle } from '../channels.ts'
import { readSwarmActivityLog } from './activity-log.ts'
import { answerRunQuestions } from './answer-questions.ts'
import { readSwarmRun, watchRestingRuns } from './follow-runs.ts'
import { addSwarmNote, getSwarmSampling, setSwarmPaused, setSwarmSampling } from './run-controls.ts'
import { runSwarmCloudCommand } from './swarm-cloud.ts'

export {
  anySwarmRunLive,
  findLiveRuns,
  liveSwarmRunIds,
  liveSwarmRunsOfWindow,
  windowHoldsLiveSwarmRun,
} from './follow-runs.ts'

export function registerSwarmChannels(): void {
  handle('read-swarm-run', ({ sender }, folder, held) => readSwarmRun(sender, folder, held))
  handle('read-swarm-activity-log', (_event, folder, lane, kind) => readSwarmActivityLog(folder, lane, kind))
  handle('swarm-add-note', (_event, folder, text) => addSwarmNote(folder, text))
  handle('swarm-set-paused', (_event, folder, paused) => setSwarmPaused(folder, paused))
  handle('swarm-set-sampling', (_event, folder, sampling) => setSwarmSampling(folder, sampling))
  handle('swarm-get-sampling', (_event, folder) => getSwarmSampling(folder))
  handle('swarm-answer-questions', (_event, folder, answers) => answerRunQuestions(folder, answers))
  handle('swarm-cloud', (_event, family, words) => runSwarmCloudCommand(family, words))
  watchRestingRuns()
}
