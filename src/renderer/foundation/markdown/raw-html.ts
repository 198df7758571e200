/** An open code fence: its character, and how often it stands in the opening line. */
export interface Fence {
  character: string
  length: number
}

const TAGS =
  'script|style|iframe|object|embed|form|input|button|link|meta|base|br|hr|img|div|span|p|h[1-6]|a|strong|em|b|i|u|s|pre|code|blockquote|section|article|header|footer|nav|aside|main|table|tr|td|th|ul|ol|li'

const TAG = new RegExp(`<(?:${TAGS})(?:\\s[^>]*)?/?>`, 'i')
const CODE_SPANS = [/```.*?```/g, /`.*?`/g]

/** Whether a line holds HTML, other than as code. */
export function hasRawHtml(line: string): boolean {
  if (!line.includes('<')) return false
  const text = CODE_SPANS.reduce((rest, span) => rest.replace(span, ''), line)
  const comment = text.indexOf('<!--')
  // What follows the last ">" cannot be a tag. Searching it for one takes minutes when it is long and hostile.
  return (comment >= 0 && text.includes('-->', comment + 4)) || TAG.test(text.slice(0, text.lastIndexOf('>') + 1))
}

const FENCE = /^\s*(`{3,}|~{3,})(.*)$/

/** The fence that is open after a line. */
export function fenceAfter(line: string, open: Fence | null): Fence | null {
  const [, run, rest] = FENCE.exec(line) ?? []
  if (run === undefined || rest === undefined) return open
  if (open) return run[0] === open.character && run.length >= open.length && !rest.trim() ? null : open
  return run[0] === '`' && rest.includes('`') ? null : { character: run[0]!, length: run.length }
}

function fenceLine(line: string): string {
  const longest = Math.max(0, ...(line.match(/`+/g) ?? []).map((run) => run.length))
  const fence = '`'.repeat(Math.max(3, longest + 1))
  return `${fence}html\n${line}\n${fence}`
}

/** HTML is never rendered: a line with some of it is shown as code. `open` is the fence in which the text begins. */
export function fenceRawHtml(text: string, open: Fence | null = null): string {
  let fence = open
  const lines = text.split('\n').map((line) => {
    const before = fence
    fence = fenceAfter(line, fence)
    return before || fence || !hasRawHtml(line) ? line : fenceLine(line)
  })
  return lines.join('\n')
}
