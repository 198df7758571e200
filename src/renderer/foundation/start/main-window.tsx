import AppRoot from '../../app/app-root.tsx'
import { ConfigProvider } from '../config/config-provider.tsx'
import { ErrorBoundary } from '../errors/error-boundary.tsx'

/** The configuration outlives a failure of the application's screens. */
export default function MainWindow() {
  return (
    <ConfigProvider>
      <ErrorBoundary>
        <AppRoot />
      </ErrorBoundary>
    </ConfigProvider>
  )
}
