import { defineMessages } from 'react-intl'

export const engineValueMessages = defineMessages<{
  engineValue: { value: string; from: string }
  engineValueTitle: { value: string }
}>({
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
