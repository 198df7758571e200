import { lazy, Suspense, useEffect, useState } from 'react'
import { ErrorBoundary } from '../../foundation/errors/error-boundary.tsx'
import { LoadingScreen } from './loading-screen.tsx'

let code: Promise<typeof import('./main-window.tsx')> | undefined
const loadCode = () => (code ??= import('./main-window.tsx'))
const MainWindow = lazy(loadCode)

/** Every window but the glance. The outer boundary also shows when the application's code cannot be loaded. */
export function MainWindowRoot() {
  // Left alone, React lets a fallback stand for 300 ms, however soon the code is there. An update does not wait.
  const [, setSettled] = useState(false)
  useEffect(() => {
    const settled = () => setSettled(true)
    loadCode().then(settled, settled)
  }, [])
  return (
    <ErrorBoundary>
      <Suspense fallback={<LoadingScreen />}>
        <MainWindow />
      </Suspense>
    </ErrorBoundary>
  )
}
