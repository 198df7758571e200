import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const editorMessages = defineMessages<{
  newStepKind: NoValues
  newStepModel: NoValues
  newStepWay: NoValues
  newStepProvider: NoValues
  newStepName: NoValues
  newNeedModel: NoValues
  newNeedWay: NoValues
  newNeedProvider: NoValues
  newNeedName: NoValues
  newNameTaken: { name: string }
  newStartStopsOn: { model: string; macs: string }
  newStartStops: { model: string }
  newRefused: NoValues
  newWriteFailed: NoValues
  newTitle: NoValues
  newEditTitle: { name: string }
  newStepOf: { n: number; total: number; label: string }
  newClose: NoValues
  newWhere: NoValues
  newProvidersReading: NoValues
  newProvidersFailed: { error: string }
  newNoneSetUp: NoValues
  newSetUpAnother: NoValues
  newWhichModel: NoValues
  newNoModels: NoValues
  newGetModels: NoValues
  newFilterModels: NoValues
  newModelsOn: { macs: string }
  newHowRun: NoValues
  newGoal: NoValues
  newRetry: NoValues
  newNoWays: NoValues
  newWays: { model: string }
  newFitOn: { mac: string; need: string; budget: string }
  newWhichProvider: NoValues
  newProviderNotRunning: NoValues
  newModelsReading: { provider: string }
  newModelsFailed: { provider: string; error: string }
  newModelsUnlisted: { provider: string }
  newProviderModels: NoValues
  newPickModel: NoValues
  newProviderDefault: NoValues
  newNameIt: NoValues
  newName: NoValues
  newKeepLoaded: NoValues
  newBack: NoValues
  newNext: NoValues
  newCreate: NoValues
  newSave: NoValues
  newCreateStart: NoValues
  newOnYourMacs: NoValues
  newOnYourMacsBody: NoValues
  newCloud: NoValues
  newCloudBody: { count: number }
  newEndpoint: NoValues
  newEndpointBody: { count: number }
}>({
  newStepKind: { id: 'nodes.newStepKind', defaultMessage: 'Kind' },
  newStepModel: { id: 'nodes.newStepModel', defaultMessage: 'Model' },
  newStepWay: { id: 'nodes.newStepWay', defaultMessage: 'Way' },
  newStepProvider: { id: 'nodes.newStepProvider', defaultMessage: 'Provider' },
  newStepName: { id: 'nodes.newStepName', defaultMessage: 'Name' },
  newNeedModel: { id: 'nodes.newNeedModel', defaultMessage: 'Pick a model to go on' },
  newNeedWay: { id: 'nodes.newNeedWay', defaultMessage: 'Pick a way to run it to go on' },
  newNeedProvider: { id: 'nodes.newNeedProvider', defaultMessage: 'Pick a provider to go on' },
  newNeedName: { id: 'nodes.newNeedName', defaultMessage: 'Give it a name to save it' },
  newNameTaken: {
    id: 'nodes.newNameTaken',
    defaultMessage: 'Another node is already named “{name}” — give this one another name',
  },
  newStartStopsOn: { id: 'nodes.newStartStopsOn', defaultMessage: 'Starting it stops {model} on {macs}.' },
  newStartStops: { id: 'nodes.newStartStops', defaultMessage: 'Starting it stops {model}.' },
  newRefused: { id: 'nodes.newRefused', defaultMessage: 'Not saved' },
  newWriteFailed: { id: 'nodes.newWriteFailed', defaultMessage: 'The node could not be saved' },
  newTitle: { id: 'nodes.newTitle', defaultMessage: 'New node' },
  newEditTitle: { id: 'nodes.newEditTitle', defaultMessage: 'Edit {name}' },
  newStepOf: { id: 'nodes.newStepOf', defaultMessage: 'Step {n} of {total} · {label}' },
  newClose: { id: 'nodes.newClose', defaultMessage: 'Close' },
  newWhere: { id: 'nodes.newWhere', defaultMessage: 'Where should it run?' },
  newProvidersReading: { id: 'nodes.newProvidersReading', defaultMessage: 'Reading your providers…' },
  newProvidersFailed: { id: 'nodes.newProvidersFailed', defaultMessage: 'Your providers could not be read: {error}' },
  newNoneSetUp: { id: 'nodes.newNoneSetUp', defaultMessage: 'None set up' },
  newSetUpAnother: { id: 'nodes.newSetUpAnother', defaultMessage: 'Set up another provider' },
  newWhichModel: { id: 'nodes.newWhichModel', defaultMessage: 'Which model?' },
  newNoModels: { id: 'nodes.newNoModels', defaultMessage: 'No models on your Macs yet.' },
  newGetModels: { id: 'nodes.newGetModels', defaultMessage: 'Get one in Models' },
  newFilterModels: { id: 'nodes.newFilterModels', defaultMessage: 'Filter models' },
  newModelsOn: { id: 'nodes.newModelsOn', defaultMessage: 'on {macs}' },
  newHowRun: { id: 'nodes.newHowRun', defaultMessage: 'How should it run?' },
  newGoal: { id: 'nodes.newGoal', defaultMessage: 'Goal' },
  newRetry: { id: 'nodes.newRetry', defaultMessage: 'Plan again' },
  newNoWays: { id: 'nodes.newNoWays', defaultMessage: 'Vesk found no way to run this model on your Macs.' },
  newWays: { id: 'nodes.newWays', defaultMessage: 'Ways to run {model}' },
  newFitOn: { id: 'nodes.newFitOn', defaultMessage: '{mac}: needs {need} GB, {budget} GB free' },
  newWhichProvider: { id: 'nodes.newWhichProvider', defaultMessage: 'Which provider?' },
  newProviderNotRunning: { id: 'nodes.newProviderNotRunning', defaultMessage: 'Not running' },
  newModelsReading: { id: 'nodes.newModelsReading', defaultMessage: 'Asking {provider} for its models…' },
  newModelsFailed: {
    id: 'nodes.newModelsFailed',
    defaultMessage: '{provider} did not list its models ({error}); these are the models Vesk knows for it.',
  },
  newModelsUnlisted: {
    id: 'nodes.newModelsUnlisted',
    defaultMessage: '{provider} has no model listing; these are the models Vesk knows for it.',
  },
  newProviderModels: { id: 'nodes.newProviderModels', defaultMessage: 'Model' },
  newPickModel: { id: 'nodes.newPickModel', defaultMessage: 'Pick a model' },
  newProviderDefault: { id: 'nodes.newProviderDefault', defaultMessage: 'Default' },
  newNameIt: { id: 'nodes.newNameIt', defaultMessage: 'Name it' },
  newName: { id: 'nodes.newName', defaultMessage: 'Name' },
  newKeepLoaded: { id: 'nodes.newKeepLoaded', defaultMessage: 'Keep loaded: never stop it for another node' },
  newBack: { id: 'nodes.newBack', defaultMessage: 'Back' },
  newNext: { id: 'nodes.newNext', defaultMessage: 'Next' },
  newCreate: { id: 'nodes.newCreate', defaultMessage: 'Create node' },
  newSave: { id: 'nodes.newSave', defaultMessage: 'Save node' },
  newCreateStart: { id: 'nodes.newCreateStart', defaultMessage: 'Create and start' },
  newOnYourMacs: { id: 'nodes.newOnYourMacs', defaultMessage: 'On your Macs' },
  newOnYourMacsBody: { id: 'nodes.newOnYourMacsBody', defaultMessage: 'Quorvane MLX engine, one Mac or split' },
  newCloud: { id: 'nodes.newCloud', defaultMessage: 'A cloud model' },
  newCloudBody: {
    id: 'nodes.newCloudBody',
    defaultMessage: '{count, plural, =0 {None set up} one {# set up} other {# set up}}',
  },
  newEndpoint: { id: 'nodes.newEndpoint', defaultMessage: 'An endpoint' },
  newEndpointBody: {
    id: 'nodes.newEndpointBody',
    defaultMessage:
      'Any OpenAI-compatible server you added · {count, plural, =0 {none yet} one {# added} other {# added}}',
  },
})
