import { onAppEvent } from '../../engine-client/app-event.ts'
import { refreshReads, setReadData } from '../../engine-client/reads/reads.ts'
import type { Subject } from '../../engine-client/reads/subjects.ts'

/** Data that is derived from each subject, and has to be read again when the subject changes. */
const derivedData: { [S in Subject]?: Subject } = {
  'engine-settings': 'placement-plan',
  config: 'default-model',
}

/** Reads data again when an event in this window reports a change, on every screen that uses the data. */
export function refreshDataOnEvents(): () => void {
  const ends = [
    onAppEvent('providers-changed', () => {
      void refreshReads('providers')
      void refreshReads('provider-secrets')
    }),
    onAppEvent('default-model-changed', () => {
      void refreshReads('default-model')
      void refreshReads('config')
    }),
    onAppEvent('subject-changed', ({ key: [subject] }) => {
      const made = derivedData[subject]
      if (made) void refreshReads(made)
    }),
    onAppEvent('session-renamed', ({ sessionId, newName }) => setReadData(['session-name', sessionId], () => newName)),
  ]
  return () => {
    for (const end of ends) end()
  }
}
