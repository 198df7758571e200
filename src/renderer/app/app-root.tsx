import './fill-places.ts'
import { HashRouter } from 'react-router'
import { EditionProvider } from '../foundation/edition/edition-provider.tsx'
import { FeaturesProvider } from '../foundation/models/features.tsx'
import { ModelAndProviderProvider } from '../foundation/models/model-and-provider.tsx'
import { Place } from '../foundation/places/place.tsx'
import { ThemeProvider } from '../foundation/theme/theme-provider.tsx'
import { AppInner } from './app-inner.tsx'
import { LeaveGuard } from './leave-guard.tsx'
import { outsideRouter } from './places.ts'

/** The context providers that the screens of a chat window depend on. */
export default function AppRoot() {
  return (
    <EditionProvider>
      <ThemeProvider>
        <FeaturesProvider>
          <ModelAndProviderProvider>
            <HashRouter>
              <LeaveGuard>
                <AppInner />
              </LeaveGuard>
            </HashRouter>
            <Place of={outsideRouter} />
          </ModelAndProviderProvider>
        </FeaturesProvider>
      </ThemeProvider>
    </EditionProvider>
  )
}
