import { defineMessages } from '../../../i18n/define-messages.ts'

export const externalBackendSectionMessages = defineMessages({
  title: { id: 'externalBackendSection.title', defaultMessage: 'External Backend (ACP)' },
  description: {
    id: 'externalBackendSection.description',
    defaultMessage:
      'By default Vesk starts a local backend. Use this to connect to an external ACP-compatible backend.',
  },
  useExternalServer: { id: 'externalBackendSection.useExternalServer', defaultMessage: 'Use external backend' },
  useExternalServerDescription: {
    id: 'externalBackendSection.useExternalServerDescription',
    defaultMessage: 'Connect to an ACP-compatible backend running elsewhere.',
  },
  serverUrl: { id: 'externalBackendSection.serverUrl', defaultMessage: 'Backend Base URL' },
  serverUrlHelp: {
    id: 'externalBackendSection.serverUrlHelp',
    defaultMessage: 'Enter the HTTP(S) base URL. Vesk checks /status and connects to /acp under this base.',
  },
  secretKey: { id: 'externalBackendSection.secretKey', defaultMessage: 'Secret Key' },
  secretKeyPlaceholder: {
    id: 'externalBackendSection.secretKeyPlaceholder',
    defaultMessage: "Enter the server's secret key",
  },
  secretKeyHelp: {
    id: 'externalBackendSection.secretKeyHelp',
    defaultMessage: 'The secret key configured on the external backend (MARLO_SERVER__SECRET_KEY).',
  },
  certFingerprint: {
    id: 'externalBackendSection.certFingerprint',
    defaultMessage: 'Certificate Fingerprint (optional)',
  },
  certFingerprintPlaceholder: {
    id: 'externalBackendSection.certFingerprintPlaceholder',
    defaultMessage: 'AA:BB:CC:... or sha256/base64',
  },
  certFingerprintHelp: {
    id: 'externalBackendSection.certFingerprintHelp',
    defaultMessage:
      'Pin a specific TLS certificate fingerprint. If omitted, the certificate is trusted on first use (TOFU).',
  },
  restartNote: {
    id: 'externalBackendSection.restartNote',
    defaultMessage: 'Changes apply to new session windows. Restart Vesk to update existing windows.',
  },
  urlProtocolError: {
    id: 'externalBackendSection.urlProtocolError',
    defaultMessage: 'URL must use http or https protocol',
  },
  fingerprintRequiresHttps: {
    id: 'externalBackendSection.fingerprintRequiresHttps',
    defaultMessage: 'Certificate fingerprint requires an https URL',
  },
  urlFormatError: { id: 'externalBackendSection.urlFormatError', defaultMessage: 'Invalid URL format' },
  urlBaseError: {
    id: 'externalBackendSection.urlBaseError',
    defaultMessage: 'URL must be the backend base URL before /acp, without query parameters or fragments',
  },
  noteLabel: { id: 'externalBackendSection.noteLabel', defaultMessage: 'Note:' },
})
