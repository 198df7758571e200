import { onAppEvent } from '../../engine/app-event.ts'
import { readAgain, takeRead } from '../../engine/reads/reads.ts'
import type { Subject } from '../../engine/reads/subjects.ts'

/** What is made of something else changes with it. */
const madeOf: { [S in Subject]?: Subject } = {
  'engine-settings': 'placement-plan',
  config: 'default-model',
}

/** What the window's own events tell of is shown anew wherever a screen has read it. */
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
