import { onAppEvent } from '../../engine/app-event.ts'
import { readAgain, takeRead } from '../../engine/reads/reads.ts'
import type { Subject } from '../../engine/reads/subjects.ts'

/** Data that is derived from each subject, and has to be read again when the subject changes. */
const madeOf: { [S in Subject]?: Subject } = {
  'engine-settings': 'placement-plan',
  config: 'default-model',
}

/** Reads data again when an event in this window reports a change, on every screen that uses the data. */
export function readWhatChanged(): () => void {
  const ends = [
    onAppEvent('providers-changed', () => {
      void readAgain('providers')
      void readAgain('provider-secrets')
    }),
    onAppEvent('default-model-changed', () => {
      void readAgain('default-model')
      void readAgain('config')
    }),
    onAppEvent('subject-changed', ({ key: [subject] }) => {
      const made = madeOf[subject]
      if (made) void readAgain(made)
    }),
    onAppEvent('session-renamed', ({ sessionId, newName }) => takeRead(['session-name', sessionId], () => newName)),
  ]
  return () => {
    for (const end of ends) end()
  }
}
