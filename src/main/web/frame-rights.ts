import { app, session } from 'electron'
import { isBesideOwnPage, isOwnPage } from '../index-page.ts'
import { mainLog } from '../log/main-log.ts'
import { PAGE_PARTITION } from '../windows/page-preferences.ts'

interface Asker {
  isMainFrame: boolean
  requestingUrl?: string
}

/** Vesk's own page may listen (dictation, voice takes) and write to the clipboard. What it embeds may do nothing. */
export function grantsPermission(permission: string, asker: Asker, mediaTypes: readonly string[] = []): boolean {
  if (!asker.isMainFrame || !isOwnPage(asker.requestingUrl ?? '')) return false
  if (permission === 'media') return mediaTypes.length > 0 && mediaTypes.every((type) => type === 'audio')
  return permission === 'clipboard-sanitized-write'
}

/** Some calls of the web only check and never request, and a check that nobody handles says "granted". */
export function installPermissionPolicy(): void {
  for (const pages of [session.defaultSession, session.fromPartition(PAGE_PARTITION)]) {
    pages.setPermissionRequestHandler((_page, permission, answer, details) => {
      console.info('Permission requested:', permission)
      answer(grantsPermission(permission, details, 'mediaTypes' in details ? details.mediaTypes : undefined))
    })
    pages.setPermissionCheckHandler((_page, permission, _origin, details) =>
      grantsPermission(permission, details, details.mediaType && [details.mediaType]),
    )
  }
}

/** For every window: Vesk's page is a file, so another file in a frame would be of its origin and reach its bridge. */
export function refuseFileFrames(): void {
  app.on('web-contents-created', (_event, page) =>
    page.on('will-frame-navigate', (event) => {
      if (event.isMainFrame || !isBesideOwnPage(event.url)) return
      event.preventDefault()
      mainLog.warn('[Main] A frame was not allowed to load a file')
    }),
  )
}
