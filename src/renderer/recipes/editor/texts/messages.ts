import { defineMessages } from '../../../../i18n/define-messages.ts'

export const recipeActivityEditorMessages = defineMessages({
  activitiesLabel: { id: 'recipeActivityEditor.activitiesLabel', defaultMessage: 'Activities' },
  activitiesDescription: {
    id: 'recipeActivityEditor.activitiesDescription',
    defaultMessage: 'The top-line prompts and activity buttons that will display in the recipe session window.',
  },
  messageLabel: { id: 'recipeActivityEditor.messageLabel', defaultMessage: 'Message' },
  messageDescription: {
    id: 'recipeActivityEditor.messageDescription',
    defaultMessage: 'A formatted message that will appear at the top of the recipe. Supports markdown formatting.',
  },
  messagePlaceholder: {
    id: 'recipeActivityEditor.messagePlaceholder',
    defaultMessage:
      'Enter a user facing introduction message for your recipe (supports **bold**, *italic*, `code`, etc.)',
  },
  activityButtonsLabel: { id: 'recipeActivityEditor.activityButtonsLabel', defaultMessage: 'Activity Buttons' },
  activityButtonsDescription: {
    id: 'recipeActivityEditor.activityButtonsDescription',
    defaultMessage: 'Clickable buttons that will appear below the message to help users interact with your recipe.',
  },
  addNewActivityPlaceholder: {
    id: 'recipeActivityEditor.addNewActivityPlaceholder',
    defaultMessage: 'Add new activity...',
  },
  addActivity: { id: 'recipeActivityEditor.addActivity', defaultMessage: 'Add activity' },
  removeActivity: { id: 'recipeActivityEditor.removeActivity', defaultMessage: 'Remove activity' },
})

export const jsonSchemaEditorMessages = defineMessages({
  title: { id: 'jsonSchemaEditor.title', defaultMessage: 'JSON schema editor' },
  label: { id: 'jsonSchemaEditor.label', defaultMessage: 'Response JSON schema' },
  insertExample: { id: 'jsonSchemaEditor.insertExample', defaultMessage: 'Insert example' },
  description: {
    id: 'jsonSchemaEditor.description',
    defaultMessage: "Define the expected structure of the AI's response using JSON Schema format",
  },
  invalidJson: { id: 'jsonSchemaEditor.invalidJson', defaultMessage: 'Invalid JSON format' },
  cancel: { id: 'jsonSchemaEditor.cancel', defaultMessage: 'Cancel' },
  save: { id: 'jsonSchemaEditor.save', defaultMessage: 'Save schema' },
})

export const instructionsEditorMessages = defineMessages({
  title: { id: 'instructionsEditor.title', defaultMessage: 'Instructions editor' },
  label: { id: 'instructionsEditor.label', defaultMessage: 'Instructions' },
  insertExample: { id: 'instructionsEditor.insertExample', defaultMessage: 'Insert example' },
  syntaxHelp: {
    id: 'instructionsEditor.syntaxHelp',
    defaultMessage: 'Use {code} syntax to define parameters that users can fill in',
  },
  placeholder: {
    id: 'instructionsEditor.placeholder',
    defaultMessage: 'Detailed instructions for the AI, hidden from the user',
  },
  cancel: { id: 'instructionsEditor.cancel', defaultMessage: 'Cancel' },
  save: { id: 'instructionsEditor.save', defaultMessage: 'Save instructions' },
})

export const keyValueEditorMessages = defineMessages({
  addValue: { id: 'keyValueEditor.addValue', defaultMessage: 'Add pre-configured value' },
  removeValue: { id: 'keyValueEditor.removeValue', defaultMessage: 'Remove pre-configured value {key}' },
  defaultKeyPlaceholder: { id: 'keyValueEditor.defaultKeyPlaceholder', defaultMessage: 'Parameter name...' },
  defaultValuePlaceholder: { id: 'keyValueEditor.defaultValuePlaceholder', defaultMessage: 'Parameter value...' },
})
