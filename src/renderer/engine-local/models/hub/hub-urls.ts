import { MODEL_HUB_URL } from '../../../../shared/addresses.ts'

export const HUB_HOST = new URL(MODEL_HUB_URL).host

export const modelHubPageUrl = (repoId: string) => `${MODEL_HUB_URL}/${repoId}`

export const modelHubFileUrl = (repoId: string, path: string) => `${modelHubPageUrl(repoId)}/blob/main/${path}`

/**
 * Returns the URL of a repository's license, which the repository specifies as a web address or as one of its own
 * files. Null for anything else, so that no other link is ever opened.
 */
export function resolveLicenceUrl(repoId: string, link: string): string | null {
  if (/^https?:\/\//i.test(link)) return link
  return link && repoId.includes('/') ? modelHubFileUrl(repoId, link.replace(/^\.?\//, '')) : null
}

export const openInBrowser = (url: string) => window.desktopBridge.openExternal(url)
