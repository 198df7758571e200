import { defineMessages } from '../../../../i18n/define-messages.ts'

export const setupMessages = defineMessages({
  aria: { id: 'mlxSetup.aria', defaultMessage: 'Setting up Quorvane MLX' },
  next: { id: 'mlxSetup.next', defaultMessage: 'Next' },
  compact: { id: 'mlxSetup.compact', defaultMessage: 'Step {n} of {total} · {label}' },
  step1: { id: 'mlxSetup.step1', defaultMessage: 'Your Macs' },
  step1Done: { id: 'mlxSetup.step1Done', defaultMessage: '{count, plural, =1 {# Mac} other {# connected}}' },
  step1Next: { id: 'mlxSetup.step1Next', defaultMessage: 'Connect your other Macs' },
  step2: { id: 'mlxSetup.step2', defaultMessage: 'Models' },
  step2Failed: { id: 'mlxSetup.step2Failed', defaultMessage: 'Could not read the models folder' },
  step2Reading: { id: 'mlxSetup.step2Reading', defaultMessage: 'Reading your Macs…' },
  step2Done: { id: 'mlxSetup.step2Done', defaultMessage: '{count} on your Macs' },
  step2Next: { id: 'mlxSetup.step2Next', defaultMessage: 'Get a model' },
  step3: { id: 'mlxSetup.step3', defaultMessage: 'Run it' },
  step3Done: { id: 'mlxSetup.step3Done', defaultMessage: '{model} running' },
  step3Next: { id: 'mlxSetup.step3Next', defaultMessage: 'Run a model' },
  step4: { id: 'mlxSetup.step4', defaultMessage: 'Nodes' },
  step4Save: { id: 'mlxSetup.step4Save', defaultMessage: 'Save as a node' },
  step4Done: { id: 'mlxSetup.step4Done', defaultMessage: '{count, plural, one {# node} other {# nodes}}' },
  step4Next: { id: 'mlxSetup.step4Next', defaultMessage: 'Add a node' },
})
