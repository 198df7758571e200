import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const quorvaneLinkMessages = defineMessages<{
  tagline: NoValues
  signInAgain: NoValues
}>({
  tagline: {
    id: 'quorvaneLink.tagline',
    defaultMessage: 'Sign in to link your devices into a private mesh — no password, just a code by email.',
  },
  signInAgain: { id: 'quorvaneLink.signInAgain', defaultMessage: 'Log out / Sign in again' },
})
