import { defineMessages } from '../../../i18n/define-messages.ts'

export const licencesSectionMessages = defineMessages({
  poweredBy: { id: 'licencesSection.poweredBy', defaultMessage: 'Powered by NRVQX' },
  documentsTitle: { id: 'licencesSection.documentsTitle', defaultMessage: 'Licence documents' },
  notice: { id: 'licencesSection.notice', defaultMessage: 'Notice' },
  license: { id: 'licencesSection.license', defaultMessage: 'Licence' },
  thirdParty: { id: 'licencesSection.thirdParty', defaultMessage: 'Third-party notices' },
  loading: { id: 'licencesSection.loading', defaultMessage: 'Loading…' },
  missingTitle: { id: 'licencesSection.missingTitle', defaultMessage: 'This build carries no {file}' },
  missingBody: {
    id: 'licencesSection.missingBody',
    defaultMessage:
      'The file is written when the app is packaged. A development build started without packaging has none.',
  },
  readFailed: { id: 'licencesSection.readFailed', defaultMessage: 'Could not read {file}' },
  openFailed: { id: 'licencesSection.openFailed', defaultMessage: 'Could not open {file}: {reason}' },
  origin: {
    id: 'licencesSection.origin',
    defaultMessage:
      '{productName} is based on marlo and Zelto-MLX, used under the Apache License 2.0. It is not affiliated with or endorsed by the marlo project, the foundations and the company that stand behind it, or the Zelto-MLX authors.',
  },
  nrvqxCredit: {
    id: 'licencesSection.nrvqxCredit',
    defaultMessage: 'NRVQX, by the NRVQX authors, is the speculative decoding in the local engine.',
  },
  frameTitle: { id: 'licencesSection.frameTitle', defaultMessage: 'Electron and Chromium' },
  frameBody: {
    id: 'licencesSection.frameBody',
    defaultMessage:
      'Vesk runs on Electron and its browser engine, Chromium. Electron’s licence and the licences of Chromium’s components, including FFmpeg (LGPL-2.1), open in your browser or text viewer.',
  },
  frameLicence: { id: 'licencesSection.frameLicence', defaultMessage: 'Electron licence' },
  browserLicences: { id: 'licencesSection.browserLicences', defaultMessage: 'Chromium licences' },
})
