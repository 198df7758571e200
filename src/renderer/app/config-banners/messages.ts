import { defineMessages } from '../../../i18n/define-messages.ts'

export const unreadableConfigBannerMessages = defineMessages({
  place: { id: 'unreadableConfigBanner.place', defaultMessage: 'Line {line}, column {column}' },
  consequence: {
    id: 'unreadableConfigBanner.consequence',
    defaultMessage:
      '{role, select, secrets {Until it is fixed, Vesk runs without the keys saved in it, so providers that need one look signed out.} other {Until it is fixed, Vesk runs on her defaults, so your providers, models and extensions can look gone.}} Nothing is saved over the file while it cannot be read.',
  },
  moveFailed: { id: 'unreadableConfigBanner.moveFailed', defaultMessage: 'Vesk could not move it aside: {error}' },
  showFile: { id: 'unreadableConfigBanner.showFile', defaultMessage: 'Reveal in Finder' },
  moveAside: { id: 'unreadableConfigBanner.moveAside', defaultMessage: 'Move it aside and start fresh' },
  confirmTitle: { id: 'unreadableConfigBanner.confirmTitle', defaultMessage: 'Move {fileName} aside?' },
  confirmMessage: {
    id: 'unreadableConfigBanner.confirmMessage',
    defaultMessage:
      'Vesk renames it to {fileName}.corrupt- followed by the date and time, in the same folder, so nothing in it is deleted, then starts {role, select, secrets {with no saved keys} other {a fresh settings file}}. You can copy what you need back from the renamed file.',
  },
  confirm: { id: 'unreadableConfigBanner.confirm', defaultMessage: 'Move it aside' },
  cancel: { id: 'unreadableConfigBanner.cancel', defaultMessage: 'Cancel' },
  headline: {
    id: 'unreadableConfigBanner.headline',
    defaultMessage:
      '{role, select, secrets {Vesk could not read the file that holds your keys} other {Vesk could not read your settings file}}',
  },
})
