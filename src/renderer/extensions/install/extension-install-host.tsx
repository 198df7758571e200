import { lazy, Suspense, useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { usePush } from '../../foundation/window/use-push.ts'

const ExtensionInstallModal = lazy(() => import('./extension-install-modal.tsx'))

/** Hears the links that offer an extension. Each waits until those before it are answered, and their values entered. */
export function ExtensionInstallHost() {
  const [links, setLinks] = useState<string[]>([])
  usePush('add-extension', (link) => setLinks((waiting) => (waiting.includes(link) ? waiting : [...waiting, link])))

  // The page that asks for values takes a moment to come, so the prompt announces it.
  const [areValuesAsked, setValuesAsked] = useState(false)
  const location = useLocation()
  useEffect(() => setValuesAsked(location.state?.showEnvVars === true), [location])

  const [link] = links
  if (link === undefined || areValuesAsked) return null
  return (
    <Suspense>
      <ExtensionInstallModal
        key={link}
        link={link}
        onAskValues={() => setValuesAsked(true)}
        onDone={() => setLinks((waiting) => waiting.filter((other) => other !== link))}
      />
    </Suspense>
  )
}
