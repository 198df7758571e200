import { createRoot } from 'react-dom/client'
import { EngineStatus } from './app/engine-status'

createRoot(document.getElementById('root')!).render(<EngineStatus />)
window.desktopBridge.reactReady()
