import { defineMessages } from '../../../i18n/define-messages.ts'

export const extensionsViewMessages = defineMessages({
  heading: { id: 'extensionsView.heading', defaultMessage: 'MCPs' },
  subtitle: {
    id: 'extensionsView.subtitle',
    defaultMessage: 'Tools your agents can use. Extensions switched on here load in every new chat.',
  },
  addCustomExtension: { id: 'extensionsView.addCustomExtension', defaultMessage: 'Add custom extension' },
  browseExtensions: { id: 'extensionsView.browseExtensions', defaultMessage: 'Browse extensions' },
  searchPlaceholder: { id: 'extensionsView.searchPlaceholder', defaultMessage: 'Search extensions...' },
  addExtension: { id: 'extensionsView.addExtension', defaultMessage: 'Add Extension' },
  find: { id: 'extensionsView.find', defaultMessage: 'Find an extension' },
  findPlaceholder: { id: 'extensionsView.findPlaceholder', defaultMessage: 'Search installed extensions' },
})

export const extensionsSectionMessages = defineMessages({
  addCustomExtension: { id: 'extensionsSection.addCustomExtension', defaultMessage: 'Add custom extension' },
  updateExtension: { id: 'extensionsSection.updateExtension', defaultMessage: 'Update Extension' },
  saveChanges: { id: 'extensionsSection.saveChanges', defaultMessage: 'Save Changes' },
  addExtension: { id: 'extensionsSection.addExtension', defaultMessage: 'Add Extension' },
  readFailed: { id: 'extensionsSection.readFailed', defaultMessage: 'Could not load the extensions: {reason}' },
  removeFailed: { id: 'extensionsSection.removeFailed', defaultMessage: 'Failed to remove extension: {reason}' },
})

export const extensionListMessages = defineMessages({
  defaultExtensionsTitle: { id: 'extensionList.defaultExtensionsTitle', defaultMessage: 'Default extensions' },
  availableExtensionsTitle: { id: 'extensionList.availableExtensionsTitle', defaultMessage: 'Available extensions' },
  noExtensions: { id: 'extensionList.noExtensions', defaultMessage: 'No extensions available' },
  noExtensionsFound: { id: 'extensionList.noExtensionsFound', defaultMessage: 'No extensions found' },
})

export const extensionItemMessages = defineMessages({
  configureExtension: { id: 'extensionItem.configureExtension', defaultMessage: 'Configure {name} Extension' },
  toggleExtension: { id: 'extensionItem.toggleExtension', defaultMessage: 'Toggle {name} extension On or Off' },
  menuEdit: { id: 'extensionItem.menuEdit', defaultMessage: 'Edit' },
  menuEnable: { id: 'extensionItem.menuEnable', defaultMessage: 'Enable' },
  menuDisable: { id: 'extensionItem.menuDisable', defaultMessage: 'Disable' },
  menuAsk: { id: 'extensionItem.menuAsk', defaultMessage: 'Start an AI session about this MCP' },
  menuRemove: { id: 'extensionItem.menuRemove', defaultMessage: 'Remove' },
  menuConfirmRemove: { id: 'extensionItem.menuConfirmRemove', defaultMessage: 'Confirm remove {name}' },
  statusEnabled: { id: 'extensionItem.statusEnabled', defaultMessage: 'Enabled' },
  statusDisabled: { id: 'extensionItem.statusDisabled', defaultMessage: 'Off' },
  statusUpdating: { id: 'extensionItem.statusUpdating', defaultMessage: 'Updating' },
  connectionDetails: { id: 'extensionItem.connectionDetails', defaultMessage: 'Connection details' },
  menuNotEditable: {
    id: 'extensionItem.menuNotEditable',
    defaultMessage: 'Built-in and bundled extensions cannot be edited or removed',
  },
  testConnection: { id: 'extensionItem.testConnection', defaultMessage: 'Test connection & discover tools' },
  tools: { id: 'extensionItem.tools', defaultMessage: 'Available tools ({count})' },
  toolInputs: { id: 'extensionItem.toolInputs', defaultMessage: 'Inputs this tool accepts' },
  inputRequired: { id: 'extensionItem.inputRequired', defaultMessage: 'Required' },
  inputOptional: { id: 'extensionItem.inputOptional', defaultMessage: 'Optional' },
})
