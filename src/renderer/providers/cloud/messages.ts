import { defineMessages } from '../../../i18n/define-messages.ts'

export const cloudProvidersMessages = defineMessages({
  description: {
    id: 'cloudProviders.description',
    defaultMessage:
      'Credentials for the cloud providers this app can call — keys are encrypted into your Vesk secret store. The Quorvane MLX engine runs on your own Macs, needs no credentials and lives in the other tabs.',
  },
  recheck: { id: 'cloudProviders.recheck', defaultMessage: 'Recheck connections' },
  checking: { id: 'cloudProviders.checking', defaultMessage: 'Checking connections…' },
  loading: { id: 'cloudProviders.loading', defaultMessage: 'Loading providers…' },
  loadFailed: { id: 'cloudProviders.loadFailed', defaultMessage: 'Could not load the provider list.' },
  retry: { id: 'cloudProviders.retry', defaultMessage: 'Retry' },
  configured: { id: 'cloudProviders.configured', defaultMessage: 'Configured' },
  available: { id: 'cloudProviders.available', defaultMessage: 'Available to set up' },
  noneConfigured: {
    id: 'cloudProviders.noneConfigured',
    defaultMessage: 'No cloud providers configured yet. Choose one below to set it up.',
  },
  configuredCount: { id: 'cloudProviders.configuredCount', defaultMessage: '{configured} of {total} configured' },
  connected: { id: 'cloudProviders.connected', defaultMessage: 'Connected' },
  checkFailed: { id: 'cloudProviders.checkFailed', defaultMessage: 'Check failed' },
  notRunning: { id: 'cloudProviders.notRunning', defaultMessage: 'Not running' },
  notRunningText: {
    id: 'cloudProviders.notRunningText',
    defaultMessage: 'Nothing is running at {origin} yet. Start the local server, then recheck connections.',
  },
  notChecked: { id: 'cloudProviders.notChecked', defaultMessage: 'Not checked yet' },
  noDefault: { id: 'cloudProviders.noDefault', defaultMessage: 'no default model yet' },
  notSetUp: { id: 'cloudProviders.notSetUp', defaultMessage: 'Not set up' },
  setUp: { id: 'cloudProviders.setUp', defaultMessage: 'Set up' },
  change: { id: 'cloudProviders.change', defaultMessage: 'Change' },
  notOfficial: { id: 'cloudProviders.notOfficial', defaultMessage: 'Not the official API' },
  notOfficialText: {
    id: 'cloudProviders.notOfficialText',
    defaultMessage: 'Requests go to {where}, not api.openai.com.',
  },
  endpointUnread: {
    id: 'cloudProviders.endpointUnread',
    defaultMessage: 'Could not read where these requests go: {error}',
  },
  compatible: { id: 'cloudProviders.compatible', defaultMessage: 'OpenAI-compatible' },
  compatibleHint: {
    id: 'cloudProviders.compatibleHint',
    defaultMessage:
      'Any server that speaks the OpenAI API — vLLM, llama.cpp, Together, Groq, a company gateway. Add as many as you need. Make a node from any configured provider under Nodes.',
  },
  chatOnly: { id: 'cloudProviders.chatOnly', defaultMessage: 'Chat only' },
  chatOnlyHint: {
    id: 'cloudProviders.chatOnlyHint',
    defaultMessage: 'Chat sessions and nodes can use this endpoint — make one under Nodes; swarm builds cannot yet.',
  },
  addEndpoint: { id: 'cloudProviders.addEndpoint', defaultMessage: 'Add endpoint' },
  descriptionFile: {
    id: 'cloudProviders.descriptionFile',
    defaultMessage:
      'Credentials for the cloud providers this app can call — keys are kept in a file on this computer that only you can read. The Quorvane MLX engine runs on your own Macs, needs no credentials and lives in the other tabs.',
  },
})

export const cloudProviderSetupMessages = defineMessages({
  titleSetup: { id: 'cloudProviderSetup.titleSetup', defaultMessage: 'Connect {provider}' },
  titleModel: { id: 'cloudProviderSetup.titleModel', defaultMessage: '{provider} default model' },
  keyIntro: {
    id: 'cloudProviderSetup.keyIntro',
    defaultMessage:
      'Paste your key. {provider} is asked for its model list, then the key is proven when the default model you pick runs. Keys are encrypted into your Vesk secret store.',
  },
  keyIntroReplace: {
    id: 'cloudProviderSetup.keyIntroReplace',
    defaultMessage:
      'A key is already stored. Enter a new one to replace it — it is checked with {provider} before the old one is dropped.',
  },
  modelIntro: {
    id: 'cloudProviderSetup.modelIntro',
    defaultMessage:
      'Pick the model this provider starts with. Saving runs it once — that is what proves your key. It leads the list whenever you add a node and can be changed there per node.',
  },
  fieldRequired: { id: 'cloudProviderSetup.fieldRequired', defaultMessage: '{field} is required' },
  savedKey: { id: 'cloudProviderSetup.savedKey', defaultMessage: 'saved — leave blank to keep' },
  connect: { id: 'cloudProviderSetup.connect', defaultMessage: 'Connect' },
  connecting: { id: 'cloudProviderSetup.connecting', defaultMessage: 'Checking with {provider}…' },
  saveDefault: { id: 'cloudProviderSetup.saveDefault', defaultMessage: 'Save default model' },
  savingDefault: { id: 'cloudProviderSetup.savingDefault', defaultMessage: 'Running {model}…' },
  replaceKey: { id: 'cloudProviderSetup.replaceKey', defaultMessage: 'Replace key' },
  remove: { id: 'cloudProviderSetup.remove', defaultMessage: 'Remove' },
  removeConfirm: {
    id: 'cloudProviderSetup.removeConfirm',
    defaultMessage: 'Remove the {provider} key and its default model from this app?',
  },
  removeYes: { id: 'cloudProviderSetup.removeYes', defaultMessage: 'Yes, remove' },
  keep: { id: 'cloudProviderSetup.keep', defaultMessage: 'Keep' },
  cancel: { id: 'cloudProviderSetup.cancel', defaultMessage: 'Cancel' },
  back: { id: 'cloudProviderSetup.back', defaultMessage: 'Back' },
  retryList: { id: 'cloudProviderSetup.retryList', defaultMessage: 'Ask again' },
  notOfficial: { id: 'cloudProviderSetup.notOfficial', defaultMessage: 'Not the official API' },
  notOfficialText: {
    id: 'cloudProviderSetup.notOfficialText',
    defaultMessage:
      'Saved settings send these requests to {where}, not api.openai.com. Connect resets them to the official API. To keep using that server, add it as an OpenAI-compatible endpoint.',
  },
  azureDone: {
    id: 'cloudProviderSetup.azureDone',
    defaultMessage: 'Azure runs the deployment you named; there is no separate model to choose.',
  },
  listing: { id: 'cloudProviderSetup.listing', defaultMessage: 'Asking {provider} for its models…' },
  filter: { id: 'cloudProviderSetup.filter', defaultMessage: 'Filter models' },
  modelsLive: {
    id: 'cloudProviderSetup.modelsLive',
    defaultMessage: '{count, plural, one {# model} other {# models}} listed by {provider}',
  },
  modelsRegistry: {
    id: 'cloudProviderSetup.modelsRegistry',
    defaultMessage:
      '{provider} has no model listing. These are the ids Vesk knows for it — access depends on your account.',
  },
  noMatch: { id: 'cloudProviderSetup.noMatch', defaultMessage: 'no model matches the filter' },
  typeModel: { id: 'cloudProviderSetup.typeModel', defaultMessage: 'Or type a model id' },
  current: { id: 'cloudProviderSetup.current', defaultMessage: 'current default' },
  keyIntroFile: {
    id: 'cloudProviderSetup.keyIntroFile',
    defaultMessage:
      'Paste your key. {provider} is asked for its model list, then the key is proven when the default model you pick runs. Keys are kept in a file on this computer that only you can read.',
  },
})

export const compatibleEndpointMessages = defineMessages({
  titleNew: { id: 'compatibleEndpoint.titleNew', defaultMessage: 'Add an OpenAI-compatible endpoint' },
  titleEdit: { id: 'compatibleEndpoint.titleEdit', defaultMessage: 'Edit {name}' },
  titleModel: { id: 'compatibleEndpoint.titleModel', defaultMessage: '{name} default model' },
  intro: {
    id: 'compatibleEndpoint.intro',
    defaultMessage:
      'Any server that supports the OpenAI API, such as vLLM, llama.cpp, Together, Groq or a company gateway. Test connection asks the server for its models and doesn’t save anything yet. Chats and nodes can use the endpoint, but swarm builds can’t yet.',
  },
  modelIntro: {
    id: 'compatibleEndpoint.modelIntro',
    defaultMessage:
      'Pick the model chat starts with, or type one if the server does not list its models. Saving runs it once — that is what proves the endpoint.',
  },
  name: { id: 'compatibleEndpoint.name', defaultMessage: 'Name' },
  namePlaceholder: { id: 'compatibleEndpoint.namePlaceholder', defaultMessage: 'Team gateway' },
  baseUrl: { id: 'compatibleEndpoint.baseUrl', defaultMessage: 'Base URL' },
  baseUrlHint: {
    id: 'compatibleEndpoint.baseUrlHint',
    defaultMessage: 'The server’s API root, usually ending in /v1 — Vesk adds /v1 when the address carries no version.',
  },
  apiKey: { id: 'compatibleEndpoint.apiKey', defaultMessage: 'API key' },
  apiKeyOptional: {
    id: 'compatibleEndpoint.apiKeyOptional',
    defaultMessage: 'optional — many local servers need none',
  },
  savedKey: { id: 'compatibleEndpoint.savedKey', defaultMessage: 'saved — leave blank to keep' },
  noKey: { id: 'compatibleEndpoint.noKey', defaultMessage: 'This server needs no key' },
  noKeyHint: {
    id: 'compatibleEndpoint.noKeyHint',
    defaultMessage: 'The saved key is deleted and requests go out without one.',
  },
  headers: { id: 'compatibleEndpoint.headers', defaultMessage: 'Custom headers' },
  headersHint: {
    id: 'compatibleEndpoint.headersHint',
    defaultMessage: 'Sent with every request. Stored in plain text in the endpoint’s settings file.',
  },
  headerName: { id: 'compatibleEndpoint.headerName', defaultMessage: 'Header name' },
  headerValue: { id: 'compatibleEndpoint.headerValue', defaultMessage: 'Value' },
  addHeader: { id: 'compatibleEndpoint.addHeader', defaultMessage: 'Add header' },
  removeHeader: { id: 'compatibleEndpoint.removeHeader', defaultMessage: 'Remove header {name}' },
  required: { id: 'compatibleEndpoint.required', defaultMessage: '{field} is required' },
  test: { id: 'compatibleEndpoint.test', defaultMessage: 'Test connection' },
  testing: { id: 'compatibleEndpoint.testing', defaultMessage: 'Asking {name} for its models…' },
  listFailed: { id: 'compatibleEndpoint.listFailed', defaultMessage: 'No model list' },
  listFailedHint: {
    id: 'compatibleEndpoint.listFailedHint',
    defaultMessage:
      'Type the model id below if this server does not list its models; otherwise go back and fix the address or key.',
  },
  saveDefault: { id: 'compatibleEndpoint.saveDefault', defaultMessage: 'Save endpoint' },
  savingDefault: { id: 'compatibleEndpoint.savingDefault', defaultMessage: 'Running {model}…' },
  back: { id: 'compatibleEndpoint.back', defaultMessage: 'Back' },
  cancel: { id: 'compatibleEndpoint.cancel', defaultMessage: 'Cancel' },
  remove: { id: 'compatibleEndpoint.remove', defaultMessage: 'Remove' },
  removeConfirm: {
    id: 'compatibleEndpoint.removeConfirm',
    defaultMessage: 'Remove {name}, its key and its default model from this app?',
  },
  removeYes: { id: 'compatibleEndpoint.removeYes', defaultMessage: 'Yes, remove' },
  keep: { id: 'compatibleEndpoint.keep', defaultMessage: 'Keep' },
})

export const modelCustomFieldsMessages = defineMessages({
  heading: { id: 'modelCustomFields.heading', defaultMessage: 'Model settings' },
  scope: {
    id: 'modelCustomFields.scope',
    defaultMessage:
      'Saved for this model. New chats and benchmark runs use them; an open chat keeps the values it started with.',
  },
  default: { id: 'modelCustomFields.default', defaultMessage: 'Default' },
  modelDefault: { id: 'modelCustomFields.modelDefault', defaultMessage: 'Model default ({value})' },
  numberPlaceholder: { id: 'modelCustomFields.numberPlaceholder', defaultMessage: 'default' },
  sampling: { id: 'modelCustomFields.sampling', defaultMessage: 'Sampling ({count})' },
  loading: { id: 'modelCustomFields.loading', defaultMessage: 'Reading this model’s settings…' },
  saving: { id: 'modelCustomFields.saving', defaultMessage: 'Saving…' },
  loadFailed: {
    id: 'modelCustomFields.loadFailed',
    defaultMessage: 'This model’s settings could not be read: {error}',
  },
  saveFailed: { id: 'modelCustomFields.saveFailed', defaultMessage: 'Not saved: {error}' },
  unsaved: {
    id: 'modelCustomFields.unsaved',
    defaultMessage: 'This model’s settings could not be saved: {error}',
  },
  unlisted: {
    id: 'modelCustomFields.unlisted',
    defaultMessage:
      'The provider’s model listing has no model “{model}”, so it declares no settings for it. Check the model ID.',
  },
  awaitingModel: {
    id: 'modelCustomFields.awaitingModel',
    defaultMessage: 'Custom fields: choose a model ID to see the settings it takes.',
  },
  noFields: {
    id: 'modelCustomFields.noFields',
    defaultMessage: 'Custom fields: {provider} declares none for “{model}”, so it runs at the provider’s defaults.',
  },
  pinned: { id: 'modelCustomFields.pinned', defaultMessage: 'Pinned for this run: {note}' },
  notANumber: { id: 'modelCustomFields.notANumber', defaultMessage: 'Enter a number.' },
  notWhole: { id: 'modelCustomFields.notWhole', defaultMessage: 'Enter a whole number.' },
  below: { id: 'modelCustomFields.below', defaultMessage: 'The lowest value is {min}.' },
  above: { id: 'modelCustomFields.above', defaultMessage: 'The highest value is {max}.' },
})
