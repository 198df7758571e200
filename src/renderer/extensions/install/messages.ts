import { defineMessages } from '../../../i18n/define-messages.ts'

export const extensionInstallModalMessages = defineMessages({
  unknownCommand: { id: 'extensionInstallModal.unknownCommand', defaultMessage: 'Unknown Command' },
  blockedTitle: { id: 'extensionInstallModal.blockedTitle', defaultMessage: 'Extension Installation Blocked' },
  blockedMessage: {
    id: 'extensionInstallModal.blockedMessage',
    defaultMessage:
      'This extension command is not in the allowed list and its installation is blocked.\n\nExtension: {name}\nCommand: {command}\n\nContact your administrator to request approval for this extension.',
  },
  ok: { id: 'extensionInstallModal.ok', defaultMessage: 'OK' },
  untrustedTitle: { id: 'extensionInstallModal.untrustedTitle', defaultMessage: 'Install Untrusted Extension?' },
  untrustedSecurityMessage: {
    id: 'extensionInstallModal.untrustedSecurityMessage',
    defaultMessage:
      'This extension command is not in the allowed list and will be able to access your conversations and provide additional functionality.\n\nInstalling extensions from untrusted sources may pose security risks.',
  },
  untrustedMessageWithUrl: {
    id: 'extensionInstallModal.untrustedMessageWithUrl',
    defaultMessage:
      '{securityMessage}\n\nExtension: {name}\nURL: {url}\n\nContact your administrator if you are unsure about this.',
  },
  untrustedMessageWithCommand: {
    id: 'extensionInstallModal.untrustedMessageWithCommand',
    defaultMessage:
      '{securityMessage}\n\nExtension: {name}\nCommand: {command}\n\nContact your administrator if you are unsure about this.',
  },
  installAnyway: { id: 'extensionInstallModal.installAnyway', defaultMessage: 'Install Anyway' },
  cancel: { id: 'extensionInstallModal.cancel', defaultMessage: 'Cancel' },
  trustedTitle: { id: 'extensionInstallModal.trustedTitle', defaultMessage: 'Confirm Extension Installation' },
  trustedMessage: {
    id: 'extensionInstallModal.trustedMessage',
    defaultMessage: 'Are you sure you want to install the {name} extension?\n\nCommand: {command}',
  },
  yes: { id: 'extensionInstallModal.yes', defaultMessage: 'Yes' },
  no: { id: 'extensionInstallModal.no', defaultMessage: 'No' },
  alreadyInstalledTitle: {
    id: 'extensionInstallModal.alreadyInstalledTitle',
    defaultMessage: "Extension ''{name}'' Already Installed",
  },
  alreadyInstalledMessage: {
    id: 'extensionInstallModal.alreadyInstalledMessage',
    defaultMessage: "''{name}'' extension has already been installed successfully. Start a new session to use it.",
  },
  installing: { id: 'extensionInstallModal.installing', defaultMessage: 'Installing...' },
  allowListFailed: {
    id: 'extensionInstallModal.allowListFailed',
    defaultMessage: 'Could not check the list of allowed extensions: {reason}',
  },
  linkFailed: { id: 'extensionInstallModal.linkFailed', defaultMessage: 'Could not open this extension link' },
})
