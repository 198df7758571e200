import { defineMessages } from '../../../../i18n/define-messages.ts'

export const marlohintsSectionMessages = defineMessages({
  title: { id: 'marlohintsSection.title', defaultMessage: 'Project hints (.marlohints)' },
  description: {
    id: 'marlohintsSection.description',
    defaultMessage: 'What I should know about each project, read from its .marlohints file.',
  },
  configure: { id: 'marlohintsSection.configure', defaultMessage: 'Configure' },
})

export const marlohintsModalMessages = defineMessages({
  dialogTitle: { id: 'marlohintsModal.dialogTitle', defaultMessage: 'Configure project hints (.marlohints)' },
  dialogDescription: {
    id: 'marlohintsModal.dialogDescription',
    defaultMessage: 'Provide additional context about your project to improve communication with Vesk',
  },
  helpText1: {
    id: 'marlohintsModal.helpText1',
    defaultMessage:
      '.marlohints is a text file used to provide additional context about your project and improve the communication with Vesk.',
  },
  helpText2: {
    id: 'marlohintsModal.helpText2',
    defaultMessage:
      "Please make sure {bold} extension is enabled in the extensions page. This extension is required to use .marlohints. You'll need to restart your session for .marlohints updates to take effect.",
  },
  helpText3: { id: 'marlohintsModal.helpText3', defaultMessage: 'See {link} for more information.' },
  helpTextLink: { id: 'marlohintsModal.helpTextLink', defaultMessage: 'using .marlohints' },
  developer: { id: 'marlohintsModal.developer', defaultMessage: 'Developer' },
  errorReading: { id: 'marlohintsModal.errorReading', defaultMessage: 'Error reading .marlohints file: {error}' },
  fileFound: { id: 'marlohintsModal.fileFound', defaultMessage: '.marlohints file found at: {filePath}' },
  fileCreating: { id: 'marlohintsModal.fileCreating', defaultMessage: 'Creating new .marlohints file at: {filePath}' },
  placeholder: { id: 'marlohintsModal.placeholder', defaultMessage: 'Enter project hints here...' },
  savedSuccessfully: { id: 'marlohintsModal.savedSuccessfully', defaultMessage: 'Saved successfully' },
  close: { id: 'marlohintsModal.close', defaultMessage: 'Close' },
  saving: { id: 'marlohintsModal.saving', defaultMessage: 'Saving...' },
  save: { id: 'marlohintsModal.save', defaultMessage: 'Save' },
  failedToAccess: { id: 'marlohintsModal.failedToAccess', defaultMessage: 'Failed to access .marlohints file' },
  failedToSave: { id: 'marlohintsModal.failedToSave', defaultMessage: 'Failed to save .marlohints file' },
})
