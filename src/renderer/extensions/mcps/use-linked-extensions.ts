import { useEffect, useEffectEvent, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import type { ExtensionConfig } from '../../engine/extensions/extension-config.ts'
import { usePageOptions } from '../../foundation/navigation/use-page-options.ts'

interface LinkOptions {
  deepLinkConfig: ExtensionConfig
  /** It needs values before it can be installed. Otherwise it is installed already. */
  showEnvVars: boolean
}

/** What a link brings to the page. While one that needs values is offered, later links wait. */
export function useLinkedExtensions(onInstalled: (name: string) => void) {
  const { deepLinkConfig, showEnvVars } = usePageOptions<LinkOptions>()
  const { pathname, search } = useLocation()
  const navigate = useNavigate()
  const [offered, setOffered] = useState<ExtensionConfig>()

  /** Otherwise the window's history would offer the link again when the page is loaded anew. */
  const forget = () => navigate({ pathname, search }, { replace: true })

  const take = useEffectEvent((config: ExtensionConfig) => {
    if (showEnvVars) return setOffered(config)
    onInstalled(config.name)
    void forget()
  })
  useEffect(() => {
    if (deepLinkConfig?.name) take(deepLinkConfig)
  }, [deepLinkConfig])

  return {
    offered,
    closeOffer() {
      setOffered(undefined)
      if (deepLinkConfig) void forget()
    },
  }
}
