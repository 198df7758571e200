import { defineMessages } from '../../../i18n/define-messages.ts'

export const engineValueMessages = defineMessages({
  engineValue: {
    id: 'mlxEngineView.engineValue',
    defaultMessage:
      'engine uses {value} · {from, select, profile {this profile at start} generationConfig {the model’s own config} other {the engine’s fallback}}',
  },
  engineValueTitle: {
    id: 'mlxEngineView.engineValueTitle',
    defaultMessage: 'No value sent — the running engine reports it samples with {value}',
  },
})

export const samplingMessages = defineMessages({
  samplingServing: { id: 'mlxEngineView.samplingServing', defaultMessage: 'Serving: <b>{model}</b>' },
  samplingMounted: { id: 'mlxEngineView.samplingMounted', defaultMessage: 'Currently mounted: <b>{model}</b>' },
  noModelMounted: { id: 'mlxEngineView.noModelMounted', defaultMessage: 'no model mounted' },
  samplingPerModel: {
    id: 'mlxEngineView.samplingPerModel',
    defaultMessage:
      'Sampling is PER MODEL: each model mounts with the flags from its own profile, and per-request values sent by Vesk override them.',
  },
  modelProfile: { id: 'mlxEngineView.modelProfile', defaultMessage: 'Model profile' },
  profileMounted: { id: 'mlxEngineView.profileMounted', defaultMessage: 'mounted' },
  profileUnsaved: { id: 'mlxEngineView.profileUnsaved', defaultMessage: 'unsaved' },
  profileSave: { id: 'mlxEngineView.profileSave', defaultMessage: 'Save' },
  profileSaveFailed: { id: 'mlxEngineView.profileSaveFailed', defaultMessage: 'Save failed' },
  settingsNotSaved: { id: 'mlxEngineView.settingsNotSaved', defaultMessage: 'Could not save settings.' },
  settingsLoading: { id: 'mlxEngineView.settingsLoading', defaultMessage: 'Loading settings…' },
  profilePickModel: {
    id: 'mlxEngineView.profilePickModel',
    defaultMessage: 'Pick a model above to edit its sampling profile.',
  },
  profileNote: {
    id: 'mlxEngineView.profileNote',
    defaultMessage:
      'A blank field sends nothing — the engine keeps its own default. Profiles apply at mount, per model: saving never touches a live process, and the status reports restart required until the mounted model is remounted. The serving lane is read from the model folder at mount (an MTP head, a vision config), so a re-download can flip restart required on its own.',
  },
  samplingModel: { id: 'mlxEngineView.samplingModel', defaultMessage: 'Sampling model' },
  samplingNoModels: { id: 'mlxEngineView.samplingNoModels', defaultMessage: 'No local models yet' },
  samplingPickModel: { id: 'mlxEngineView.samplingPickModel', defaultMessage: 'Pick a model to tune' },
  hasProfile: { id: 'mlxEngineView.hasProfile', defaultMessage: 'profile' },
  notDownloaded: { id: 'mlxEngineView.notDownloaded', defaultMessage: 'not downloaded' },
  notDownloadedTitle: {
    id: 'mlxEngineView.notDownloadedTitle',
    defaultMessage: 'A saved profile for a model that is not in the models folder',
  },
})

export const knobMessages = defineMessages({
  temperature: { id: 'mlxEngineView.temperature', defaultMessage: 'Temperature' },
  topP: { id: 'mlxEngineView.topP', defaultMessage: 'Top P' },
  topK: { id: 'mlxEngineView.topK', defaultMessage: 'Top K' },
  minP: { id: 'mlxEngineView.minP', defaultMessage: 'Min P' },
  repetitionPenalty: { id: 'mlxEngineView.repetitionPenalty', defaultMessage: 'Repetition penalty' },
  presencePenalty: { id: 'mlxEngineView.presencePenalty', defaultMessage: 'Presence penalty' },
  frequencyPenalty: { id: 'mlxEngineView.frequencyPenalty', defaultMessage: 'Frequency penalty' },
  contextLimit: { id: 'mlxEngineView.contextLimit', defaultMessage: 'Context limit (tokens)' },
})
