import { onAppEvent } from '../app-event.ts'
import { notifyChange } from '../reads/reads.ts'

/** Notifies every window, including this one, that the provider, a key or a model for dictation has changed. */
export const announceDictationChange = () => notifyChange('dictation')

export const onDictationChange = (listener: () => void) =>
  onAppEvent('subject-changed', ({ key: [subject] }) => subject === 'dictation' && listener())
