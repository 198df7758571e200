const LONGEST = 48
const CUT_TO = 45

/** What a build is called: the first line of its prompt, or its folder when that line says nothing. */
export function buildTitle(prompt: string, runDir: string): string {
  const line = prompt.split('\n').find((text) => text.trim()) ?? ''
  const heading = /^#+\s*(?:build\s+)?(.*)$/i.exec(line.trim())
  const title = (heading?.[1] ?? '').replace(/[`*_"']/g, '').trim()
  if (title) return title.length > LONGEST ? `${title.slice(0, CUT_TO).trimEnd()}…` : title
  return runDir.replace(/\/+$/, '').split('/').at(-1) || 'build'
}
