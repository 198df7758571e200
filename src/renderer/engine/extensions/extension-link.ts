import { decodedUri } from '../../../shared/decoded-uri.ts'

/** The name that an install link gives its extension. Some links carry it encoded twice. */
export function extensionNameFromLink(link: string): string {
  const name = new URL(link).searchParams.get('name')
  return name ? decodedUri(name) : 'Unknown Extension'
}
