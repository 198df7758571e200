import { tryDecodeUri } from '../../../shared/try-decode-uri.ts'

/** Returns the extension's name from an install link. Some links encode the name twice. */
export function extensionNameFromLink(link: string): string {
  const name = new URL(link).searchParams.get('name')
  return name ? tryDecodeUri(name) : 'Unknown Extension'
}
