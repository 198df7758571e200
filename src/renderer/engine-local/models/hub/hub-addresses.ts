import { MODEL_HUB_URL } from '../../../../shared/addresses.ts'

export const HUB_HOST = new URL(MODEL_HUB_URL).host

export const modelHubPage = (repoId: string) => `${MODEL_HUB_URL}/${repoId}`

export const modelHubFile = (repoId: string, path: string) => `${modelHubPage(repoId)}/blob/main/${path}`

/**
 * Returns the URL of a repository's license, which the repository specifies as a web address or as one of its own
 * files. Null for anything else, so that no other link is ever opened.
 */
export function modelHubFileLink(repoId: string, link: string): string | null {
  if (/^https?:\/\//i.test(link)) return link
  return link && repoId.includes('/') ? modelHubFile(repoId, link.replace(/^\.?\//, '')) : null
}

export const openOutside = (url: string) => window.desktopBridge.openExternal(url)
