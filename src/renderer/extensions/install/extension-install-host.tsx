import { lazy, Suspense, startTransition, useState } from 'react'
import { usePageOptions } from '../../foundation/navigation/use-page-options.ts'
import { usePush } from '../../foundation/window/use-push.ts'
import type { LinkOptions } from '../mcps/use-linked-extensions.ts'

const ExtensionInstallModal = lazy(() => import('./extension-install-modal.tsx'))

/** Hears the links that offer an extension. Each waits until those before it are answered, and their values entered. */
export function ExtensionInstallHost() {
  const [links, setLinks] = useState<string[]>([])
  usePush('add-extension', (link) => setLinks((waiting) => (waiting.includes(link) ? waiting : [...waiting, link])))
  const [link] = links
  const { showEnvVars } = usePageOptions<LinkOptions>()
  if (link === undefined || showEnvVars) return null
  return (
    <Suspense>
      <ExtensionInstallModal
        key={link}
        link={link}
        // Together with the change of page, so that the next prompt does not open in between.
        onDone={() => startTransition(() => setLinks((waiting) => waiting.filter((other) => other !== link)))}
      />
    </Suspense>
  )
}
