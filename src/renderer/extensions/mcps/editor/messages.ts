import { defineMessages } from '../../../../i18n/define-messages.ts'

export const extensionInfoFieldsMessages = defineMessages({
  extensionName: { id: 'extensionInfoFields.extensionName', defaultMessage: 'Extension Name' },
  extensionNamePlaceholder: {
    id: 'extensionInfoFields.extensionNamePlaceholder',
    defaultMessage: 'Enter extension name...',
  },
  nameRequired: { id: 'extensionInfoFields.nameRequired', defaultMessage: 'Name is required' },
  typeLabel: { id: 'extensionInfoFields.typeLabel', defaultMessage: 'Type' },
  typeStdio: { id: 'extensionInfoFields.typeStdio', defaultMessage: 'STDIO' },
  typeHttp: { id: 'extensionInfoFields.typeHttp', defaultMessage: 'HTTP' },
  typeSseUnsupported: { id: 'extensionInfoFields.typeSseUnsupported', defaultMessage: 'SSE (unsupported)' },
  typeStandardIo: { id: 'extensionInfoFields.typeStandardIo', defaultMessage: 'Standard IO (STDIO)' },
  typeStreamableHttp: { id: 'extensionInfoFields.typeStreamableHttp', defaultMessage: 'Streamable HTTP' },
  descriptionLabel: { id: 'extensionInfoFields.descriptionLabel', defaultMessage: 'Description' },
  descriptionPlaceholder: {
    id: 'extensionInfoFields.descriptionPlaceholder',
    defaultMessage: 'Optional description...',
  },
})

export const extensionConfigFieldsMessages = defineMessages({
  commandLabel: { id: 'extensionConfigFields.commandLabel', defaultMessage: 'Command' },
  commandPlaceholder: {
    id: 'extensionConfigFields.commandPlaceholder',
    defaultMessage: 'e.g. npx -y @modelcontextprotocol/my-extension [filepath]',
  },
  commandRequired: { id: 'extensionConfigFields.commandRequired', defaultMessage: 'Command is required' },
  notCommand: {
    id: 'extensionConfigFields.notCommand',
    defaultMessage:
      'This isn’t a valid command. Enter a program and its arguments, as in a terminal. From JSON, use the values of “command” and “args”. For an address, choose the type Streamable HTTP.',
  },
  endpointLabel: { id: 'extensionConfigFields.endpointLabel', defaultMessage: 'Endpoint' },
  endpointPlaceholder: { id: 'extensionConfigFields.endpointPlaceholder', defaultMessage: 'Enter endpoint URL...' },
  endpointRequired: { id: 'extensionConfigFields.endpointRequired', defaultMessage: 'Endpoint URL is required' },
})

export const extensionTimeoutFieldMessages = defineMessages({
  timeoutLabel: { id: 'extensionTimeoutField.timeoutLabel', defaultMessage: 'Timeout' },
  timeoutInvalid: {
    id: 'extensionTimeoutField.timeoutInvalid',
    defaultMessage: 'Timeout must be a number greater than 0',
  },
  seconds: { id: 'extensionTimeoutField.seconds', defaultMessage: 'seconds' },
})

export const envVarsSectionMessages = defineMessages({
  environmentVariables: { id: 'envVarsSection.environmentVariables', defaultMessage: 'Environment Variables' },
  envVarsDescription: {
    id: 'envVarsSection.envVarsDescription',
    defaultMessage:
      'Add key-value pairs for environment variables. Click the "+" button to add after filling both fields. For existing secret values, click the edit button to modify.',
  },
  variableName: { id: 'envVarsSection.variableName', defaultMessage: 'Variable name' },
  value: { id: 'envVarsSection.value', defaultMessage: 'Value' },
  bothRequired: { id: 'envVarsSection.bothRequired', defaultMessage: 'Both variable name and value must be entered' },
  noSpaces: { id: 'envVarsSection.noSpaces', defaultMessage: 'Variable name cannot contain spaces' },
  add: { id: 'envVarsSection.add', defaultMessage: 'Add' },
})

export const headersSectionMessages = defineMessages({
  requestHeaders: { id: 'headersSection.requestHeaders', defaultMessage: 'Request Headers' },
  headersDescription: {
    id: 'headersSection.headersDescription',
    defaultMessage:
      'Add custom HTTP headers to include in requests to the MCP server. Click the "+" button to add after filling both fields.',
  },
  headerName: { id: 'headersSection.headerName', defaultMessage: 'Header name' },
  value: { id: 'headersSection.value', defaultMessage: 'Value' },
  bothRequired: { id: 'headersSection.bothRequired', defaultMessage: 'Both header name and value must be entered' },
  noSpaces: { id: 'headersSection.noSpaces', defaultMessage: 'Header name cannot contain spaces' },
  duplicateHeader: { id: 'headersSection.duplicateHeader', defaultMessage: 'A header with this name already exists' },
  add: { id: 'headersSection.add', defaultMessage: 'Add' },
})

export const extensionModalMessages = defineMessages({
  deleteDescription: {
    id: 'extensionModal.deleteDescription',
    defaultMessage: 'This will permanently remove this extension and all of its settings.',
  },
  installationNotes: { id: 'extensionModal.installationNotes', defaultMessage: 'Installation Notes' },
  cancel: { id: 'extensionModal.cancel', defaultMessage: 'Cancel' },
  confirmRemoval: { id: 'extensionModal.confirmRemoval', defaultMessage: 'Confirm removal' },
  removeExtension: { id: 'extensionModal.removeExtension', defaultMessage: 'Remove extension' },
  unsavedChangesTitle: { id: 'extensionModal.unsavedChangesTitle', defaultMessage: 'Unsaved Changes' },
  closeWithoutSaving: { id: 'extensionModal.closeWithoutSaving', defaultMessage: 'Close Without Saving' },
  unsavedChangesMessage: {
    id: 'extensionModal.unsavedChangesMessage',
    defaultMessage:
      'You have unsaved changes to the extension configuration. Are you sure you want to close without saving?',
  },
  deleteExtensionTitle: { id: 'extensionModal.deleteExtensionTitle', defaultMessage: 'Delete Extension "{name}"' },
  nameTaken: { id: 'extensionModal.nameTaken', defaultMessage: 'An extension with this name already exists.' },
  replaceTitle: { id: 'extensionModal.replaceTitle', defaultMessage: 'Replace the saved value of {name}?' },
  replaceMessage: {
    id: 'extensionModal.replaceMessage',
    defaultMessage:
      'Vesk already has a value saved under this name. Other extensions and providers that use it will get the new one.',
  },
  replace: { id: 'extensionModal.replace', defaultMessage: 'Replace' },
  nothingSaved: {
    id: 'extensionModal.nothingSaved',
    defaultMessage: '{name} has no saved value. Click its edit button to enter one.',
  },
  headerKeyReserved: {
    id: 'extensionModal.headerKeyReserved',
    defaultMessage:
      'One of the headers would be saved as {name}, but Vesk already uses that name for another service’s key. Give the extension a different name.',
  },
  rowValue: { id: 'extensionModal.rowValue', defaultMessage: 'Value of {name}' },
  editRow: { id: 'extensionModal.editRow', defaultMessage: 'Edit {name}' },
  removeRow: { id: 'extensionModal.removeRow', defaultMessage: 'Remove {name}' },
})
