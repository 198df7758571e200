import { lazy, Suspense } from 'react'
import { ErrorBoundary } from '../../foundation/errors/error-boundary.tsx'
import { LoadingScreen } from './loading-screen.tsx'

const MainWindow = lazy(() => import('./main-window.tsx'))

/** Every window but the glance. The outer boundary also shows when the application's code cannot be loaded. */
export const MainWindowRoot = () => (
  <ErrorBoundary>
    <Suspense fallback={<LoadingScreen />}>
      <MainWindow />
    </Suspense>
  </ErrorBoundary>
)
