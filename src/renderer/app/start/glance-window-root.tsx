import { lazy, Suspense } from 'react'
import { ThemeProvider } from '../../foundation/theme/theme-provider.tsx'

const EngineGlanceDesktopRoot = lazy(async () => {
  const { EngineGlanceDesktopRoot } = await import('../../glance/engine-glance-desktop-root.tsx')
  return { default: EngineGlanceDesktopRoot }
})

/** The floating window that shows what the engine is doing. */
export const GlanceWindowRoot = () => (
  <ThemeProvider>
    <Suspense fallback={null}>
      <EngineGlanceDesktopRoot />
    </Suspense>
  </ThemeProvider>
)
