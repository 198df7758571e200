import { defineMessages } from '../../../../i18n/define-messages.ts'

export const recipeFormFieldsMessages = defineMessages({
  titleLabel: { id: 'recipeFormFields.titleLabel', defaultMessage: 'Title' },
  titlePlaceholder: { id: 'recipeFormFields.titlePlaceholder', defaultMessage: 'Recipe title' },
  descriptionLabel: { id: 'recipeFormFields.descriptionLabel', defaultMessage: 'Description' },
  descriptionPlaceholder: {
    id: 'recipeFormFields.descriptionPlaceholder',
    defaultMessage: 'Brief description of what this recipe does',
  },
  instructionsLabel: { id: 'recipeFormFields.instructionsLabel', defaultMessage: 'Instructions' },
  openEditor: { id: 'recipeFormFields.openEditor', defaultMessage: 'Open editor' },
  instructionsPlaceholder: {
    id: 'recipeFormFields.instructionsPlaceholder',
    defaultMessage: 'Detailed instructions for the AI, hidden from the user',
  },
  templateVarHint: {
    id: 'recipeFormFields.templateVarHint',
    defaultMessage: "Use '{{parameter_name}}' to define parameters that can be filled in when running the recipe.",
  },
  initialPrompt: { id: 'recipeFormFields.initialPrompt', defaultMessage: 'Initial prompt' },
  promptOptionalHint: {
    id: 'recipeFormFields.promptOptionalHint',
    defaultMessage: 'Optional. Instructions or prompt are required.',
  },
  promptPlaceholder: {
    id: 'recipeFormFields.promptPlaceholder',
    defaultMessage: 'Pre-filled prompt when the recipe starts',
  },
  advancedOptions: { id: 'recipeFormFields.advancedOptions', defaultMessage: 'Advanced options' },
  advancedOptionsHint: {
    id: 'recipeFormFields.advancedOptionsHint',
    defaultMessage: 'Activities, parameters, model, extensions, response schema, subrecipes',
  },
  parametersLabel: { id: 'recipeFormFields.parametersLabel', defaultMessage: 'Parameters' },
  parametersDescription: {
    id: 'recipeFormFields.parametersDescription',
    defaultMessage:
      "Parameters will be automatically detected from '{{parameter_name}}' syntax in instructions/prompt/activities or you can manually add them below.",
  },
  parameterNamePlaceholder: {
    id: 'recipeFormFields.parameterNamePlaceholder',
    defaultMessage: 'Enter parameter name...',
  },
  addParameter: { id: 'recipeFormFields.addParameter', defaultMessage: 'Add parameter' },
  enterValueFor: { id: 'recipeFormFields.enterValueFor', defaultMessage: 'Enter value for {key}' },
  responseJsonSchema: { id: 'recipeFormFields.responseJsonSchema', defaultMessage: 'Response JSON schema' },
  responseJsonSchemaDescription: {
    id: 'recipeFormFields.responseJsonSchemaDescription',
    defaultMessage: "Define the expected structure of the AI's response using JSON Schema format",
  },
})

export const parameterInputMessages = defineMessages({
  unusedWarningTitle: {
    id: 'parameterInput.unusedWarningTitle',
    defaultMessage:
      'This parameter is not used in the instructions or prompt. It will be available for manual input but may not be needed.',
  },
  unused: { id: 'parameterInput.unused', defaultMessage: 'Unused' },
  deleteParameter: { id: 'parameterInput.deleteParameter', defaultMessage: 'Delete parameter: {key}' },
  description: { id: 'parameterInput.description', defaultMessage: 'description' },
  descriptionPlaceholder: {
    id: 'parameterInput.descriptionPlaceholder',
    defaultMessage: 'E.g., "Enter the name for the new component"',
  },
  descriptionHelp: {
    id: 'parameterInput.descriptionHelp',
    defaultMessage: 'This is the message the end-user will see.',
  },
  inputType: { id: 'parameterInput.inputType', defaultMessage: 'Input Type' },
  typeString: { id: 'parameterInput.typeString', defaultMessage: 'String' },
  typeSelect: { id: 'parameterInput.typeSelect', defaultMessage: 'Select' },
  typeNumber: { id: 'parameterInput.typeNumber', defaultMessage: 'Number' },
  typeBoolean: { id: 'parameterInput.typeBoolean', defaultMessage: 'Boolean' },
  requirement: { id: 'parameterInput.requirement', defaultMessage: 'Requirement' },
  required: { id: 'parameterInput.required', defaultMessage: 'Required' },
  optional: { id: 'parameterInput.optional', defaultMessage: 'Optional' },
  defaultValue: { id: 'parameterInput.defaultValue', defaultMessage: 'Default Value' },
  defaultValuePlaceholder: { id: 'parameterInput.defaultValuePlaceholder', defaultMessage: 'Enter default value' },
  optionsLabel: { id: 'parameterInput.optionsLabel', defaultMessage: 'Options (one per line)' },
  optionsPlaceholder: { id: 'parameterInput.optionsPlaceholder', defaultMessage: 'Option 1\nOption 2\nOption 3' },
  optionsHelp: {
    id: 'parameterInput.optionsHelp',
    defaultMessage: 'Enter each option on a new line. These will be shown as dropdown choices.',
  },
})
