import { Toaster } from 'sonner'
import { useStore } from '../../stores/use-store.ts'
import { useResolvedTheme } from '../theme/theme-provider.tsx'
import { noticesTop } from './notices-top.ts'

/** Where a window shows its notices. It is mounted once. */
export function ToastContainer() {
  const top = useStore(noticesTop)
  return (
    <Toaster
      containerAriaLabel="Toast notifications"
      // An open dialog turns the pointer off for the rest of the page, but a notice above it must be closed or copied.
      className="pointer-events-auto"
      position="top-right"
      theme={useResolvedTheme()}
      // None hides behind another: an error that waits to be read would not be seen.
      expand
      gap={10}
      offset={{ top, right: 16 }}
      // In a narrow window they reach from side to side, so they begin below the sidebar's button too.
      mobileOffset={{ top: Math.max(top, 56) }}
      visibleToasts={4}
    />
  )
}
