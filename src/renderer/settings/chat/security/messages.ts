import { defineMessages } from '../../../../i18n/define-messages.ts'

export const securityToggleMessages = defineMessages({
  enablePromptInjection: {
    id: 'securityToggle.enablePromptInjection',
    defaultMessage: 'Enable Prompt Injection Detection',
  },
  promptInjectionDescription: {
    id: 'securityToggle.promptInjectionDescription',
    defaultMessage: 'Detect and prevent potential prompt injection attacks',
  },
  detectionThreshold: { id: 'securityToggle.detectionThreshold', defaultMessage: 'Detection Threshold' },
  thresholdDescription: {
    id: 'securityToggle.thresholdDescription',
    defaultMessage: 'Higher values are more strict (0.01 = very lenient, 1.0 = maximum strict)',
  },
  enableCommandInjection: {
    id: 'securityToggle.enableCommandInjection',
    defaultMessage: 'Enable Command Injection ML Detection',
  },
  commandInjectionDescription: {
    id: 'securityToggle.commandInjectionDescription',
    defaultMessage: 'Use ML models to detect malicious shell commands',
  },
  commandClassifierActive: {
    id: 'securityToggle.commandClassifierActive',
    defaultMessage: 'Command classifier active (auto-configured from environment)',
  },
  enablePromptInjectionMl: {
    id: 'securityToggle.enablePromptInjectionMl',
    defaultMessage: 'Enable Prompt Injection ML Detection',
  },
  promptInjectionMlDescription: {
    id: 'securityToggle.promptInjectionMlDescription',
    defaultMessage: 'Use ML models to detect potential prompt injection in your chat',
  },
  detectionModel: { id: 'securityToggle.detectionModel', defaultMessage: 'Detection Model' },
  detectionModelDescription: {
    id: 'securityToggle.detectionModelDescription',
    defaultMessage: 'Select which ML model to use for prompt injection detection',
  },
  classificationEndpoint: { id: 'securityToggle.classificationEndpoint', defaultMessage: 'Classification Endpoint' },
  apiTokenOptional: { id: 'securityToggle.apiTokenOptional', defaultMessage: 'API Token (Optional)' },
  apiTokenDescription: {
    id: 'securityToggle.apiTokenDescription',
    defaultMessage: 'Authentication token for the classification service',
  },
  overrideNotice: {
    id: 'securityToggle.overrideNotice',
    defaultMessage: 'This setting is managed by your organization and cannot be changed.',
  },
  warpNotice: {
    id: 'securityToggle.warpNotice',
    defaultMessage:
      'Command injection detection works best when connected to WARP (required to reach the classification service).',
  },
  commandEndpointDescription: {
    id: 'securityToggle.commandEndpointDescription',
    defaultMessage: 'Enter the full URL for your command injection classification service',
  },
  mlEndpointDescription: {
    id: 'securityToggle.mlEndpointDescription',
    defaultMessage: 'Enter the full URL for your ML classification service (including model identifier)',
  },
  mlTokenDescription: {
    id: 'securityToggle.mlTokenDescription',
    defaultMessage: 'Authentication token for the ML service (e.g., HuggingFace token)',
  },
})
