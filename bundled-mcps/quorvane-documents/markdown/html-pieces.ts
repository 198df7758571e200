/** What people write in Markdown for want of a sign. Everything else in angle brackets is text. */
const TAGS =
  'a b big blockquote br center code del details div em font h1 h2 h3 h4 h5 h6 hr i img ins kbd li mark ol p pre s small span strong sub summary sup table tbody td tfoot th thead tr u ul'
const COMMENT_OR_TAG = new RegExp(`<!--[\\s\\S]*?(?:-->|$)|<(/?)(${TAGS.replaceAll(' ', '|')})(\\s[^<>]*)?/?>`, 'gi')
const ATTRIBUTE = /\b(src|alt|href|colspan|rowspan|align)\s*=\s*(?:"([^"<>]*)"|'([^'"<>]*)')/gi

export interface Tag {
  tag: string
  isEnd: boolean
  attributes: Record<string, string>
}

/** Parts HTML into its texts and tags. Comments are left out. */
export function htmlPieces(html: string): (string | Tag)[] {
  const pieces: (string | Tag)[] = []
  let end = 0
  for (const { 0: whole, 1: slash, 2: name, 3: words = '', index } of html.matchAll(COMMENT_OR_TAG)) {
    pieces.push(html.slice(end, index))
    end = index + whole.length
    const attributes = Object.fromEntries(
      [...words.matchAll(ATTRIBUTE)].map(([, key, value, other]) => [key!.toLowerCase(), value ?? other ?? '']),
    )
    if (name) pieces.push({ tag: name.toLowerCase(), isEnd: slash === '/', attributes })
  }
  return [...pieces, html.slice(end)].filter((piece) => piece !== '')
}
