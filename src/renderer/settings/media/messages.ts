import { defineMessages } from '../../../i18n/define-messages.ts'

export const imageGenSettingsMessages = defineMessages({
  defaultModel: { id: 'imageGenSettings.defaultModel', defaultMessage: 'Default model' },
  defaultModelHint: {
    id: 'imageGenSettings.defaultModelHint',
    defaultMessage:
      'The model Vesk renders with when a request names none. Only models whose licence allows commercial use are listed.',
  },
  available: { id: 'imageGenSettings.available', defaultMessage: 'Available' },
  notInstalled: { id: 'imageGenSettings.notInstalled', defaultMessage: 'Not installed' },
  commercialOk: { id: 'imageGenSettings.commercialOk', defaultMessage: 'Commercial use OK' },
  loading: { id: 'imageGenSettings.loading', defaultMessage: 'Reading the image models…' },
  loadFailed: { id: 'imageGenSettings.loadFailed', defaultMessage: 'Could not read the image models: {error}' },
  configError: { id: 'imageGenSettings.configError', defaultMessage: 'Config problem: {error}' },
  runner: { id: 'imageGenSettings.runner', defaultMessage: 'Runner' },
  runnerHint: {
    id: 'imageGenSettings.runnerHint',
    defaultMessage:
      'Optional absolute path to an executable that places renders on another Mac. Empty: renders run on this Mac.',
  },
  runnerPlaceholder: { id: 'imageGenSettings.runnerPlaceholder', defaultMessage: '/Users/you/bin/mflux_dispatch.py' },
  save: { id: 'imageGenSettings.save', defaultMessage: 'Save' },
  clear: { id: 'imageGenSettings.clear', defaultMessage: 'Clear' },
  saveFailed: { id: 'imageGenSettings.saveFailed', defaultMessage: 'Could not save: {error}' },
  testRender: { id: 'imageGenSettings.testRender', defaultMessage: 'Test render' },
  testRenderHint: {
    id: 'imageGenSettings.testRenderHint',
    defaultMessage: 'Renders one 512 × 512 picture with the default model and shows it here.',
  },
  rendering: { id: 'imageGenSettings.rendering', defaultMessage: 'Rendering…' },
  renderFailed: { id: 'imageGenSettings.renderFailed', defaultMessage: 'The render failed' },
  renderAlt: { id: 'imageGenSettings.renderAlt', defaultMessage: 'Test render result' },
  noModel: { id: 'imageGenSettings.noModel', defaultMessage: 'No model' },
})

export const voiceGenSettingsMessages = defineMessages({
  runner: { id: 'voiceGenSettings.runner', defaultMessage: 'Runner' },
  runnerHint: {
    id: 'voiceGenSettings.runnerHint',
    defaultMessage:
      'Required for every voice take: the absolute path to the content repo’s runner, which places each take on a MacBook through node-run. Vesk never voices on this Mac and has no fallback.',
  },
  runnerPlaceholder: {
    id: 'voiceGenSettings.runnerPlaceholder',
    defaultMessage: '/Users/you/wt/qv-agent-voice/pipeline/tools/voice_dispatch.py',
  },
  runnerSet: { id: 'voiceGenSettings.runnerSet', defaultMessage: 'Runner set' },
  runnerMissing: { id: 'voiceGenSettings.runnerMissing', defaultMessage: 'No runner' },
  save: { id: 'voiceGenSettings.save', defaultMessage: 'Save' },
  clear: { id: 'voiceGenSettings.clear', defaultMessage: 'Clear' },
  saveFailed: { id: 'voiceGenSettings.saveFailed', defaultMessage: 'Could not save: {error}' },
  loading: { id: 'voiceGenSettings.loading', defaultMessage: 'Reading the voice models…' },
  loadFailed: { id: 'voiceGenSettings.loadFailed', defaultMessage: 'Could not read the voice models: {error}' },
  configError: { id: 'voiceGenSettings.configError', defaultMessage: 'Config problem: {error}' },
  models: { id: 'voiceGenSettings.models', defaultMessage: 'Allowed models' },
  modelsHint: {
    id: 'voiceGenSettings.modelsHint',
    defaultMessage:
      'Only these models can voice a take. The list changes only after a bake-off passes; there is nothing to pick here.',
  },
  defaultModel: { id: 'voiceGenSettings.defaultModel', defaultMessage: 'Default' },
  defaultLocked: {
    id: 'voiceGenSettings.defaultLocked',
    defaultMessage: 'The default model is {model}, the owner-approved voice. It is locked here.',
  },
  available: { id: 'voiceGenSettings.available', defaultMessage: 'Available' },
  unavailable: { id: 'voiceGenSettings.unavailable', defaultMessage: 'Not available' },
  episodeOk: { id: 'voiceGenSettings.episodeOk', defaultMessage: 'Episodes' },
  smokeOnly: { id: 'voiceGenSettings.smokeOnly', defaultMessage: 'Smoke test only' },
  commercialOk: { id: 'voiceGenSettings.commercialOk', defaultMessage: 'Commercial use OK' },
  speakers: { id: 'voiceGenSettings.speakers', defaultMessage: 'Speakers: {list}' },
  purposes: { id: 'voiceGenSettings.purposes', defaultMessage: 'Purposes: {list}' },
  routes: { id: 'voiceGenSettings.routes', defaultMessage: 'Routes: {list}' },
  peak: { id: 'voiceGenSettings.peak', defaultMessage: 'Peak {gb} GB' },
  none: { id: 'voiceGenSettings.none', defaultMessage: 'none' },
  cast: { id: 'voiceGenSettings.cast', defaultMessage: 'Cast' },
  castHint: {
    id: 'voiceGenSettings.castHint',
    defaultMessage:
      'The cast references are read-only and come from the runner. This build of Vesk does not read them into Settings yet; ask the agent for voice_cast in a chat with Voice Takes switched on.',
  },
  noTest: {
    id: 'voiceGenSettings.noTest',
    defaultMessage:
      'There is no test take here on purpose: a real take is a content job on a MacBook, started from a chat.',
  },
})
