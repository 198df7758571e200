import { onAppEvent } from '../../engine/app-event.ts'
import { readAgain, takeRead } from '../../engine/reads/reads.ts'

/** What the window's own events tell of is shown anew wherever a screen has read it. */
export function readWhatChanged(): () => void {
  const ends = [
    onAppEvent('providers-changed', () => {
      void readAgain('providers')
      void readAgain('provider-secrets')
    }),
    onAppEvent('default-model-changed', () => void readAgain('default-model')),
    onAppEvent('showPricingChanged', () => void readAgain('settings', 'showPricing')),
    onAppEvent('subject-changed', ({ subject }) => {
      if (subject === 'engine-settings') void readAgain('placement-plan')
    }),
    onAppEvent('session-renamed', ({ sessionId, newName }) => takeRead(['session-name', sessionId], () => newName)),
  ]
  return () => {
    for (const end of ends) end()
  }
}
