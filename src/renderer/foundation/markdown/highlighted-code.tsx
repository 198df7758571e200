import { memo, type ReactNode, useEffect, useState } from 'react'
import { highlightCode, type Token } from './code-highlighter.ts'

const draw = (tokens: readonly Token[]): ReactNode[] =>
  tokens.map((token, i) =>
    token.type === 'text' ? (
      token.value
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: tokens have no other identity than their place
      <span key={i} className={(token.properties.className as string[]).join(' ')}>
        {draw(token.children as Token[])}
      </span>
    ),
  )

/** Each part is laid out by itself, so that a long code does not become slower with every line. */
const Part = memo(function Part({ tokens }: { tokens: readonly Token[] }) {
  return <span className="block">{draw(tokens)}</span>
})

export default function HighlightedCode({ code, language }: { code: string; language: string }) {
  const [highlighted, setHighlighted] = useState(() => highlightCode(code, language))
  const isCurrent = highlighted.code === code && highlighted.language === language
  if (!isCurrent) setHighlighted(highlightCode(code, language, highlighted))

  useEffect(() => {
    if (highlighted.isWhole) return
    const timer = setTimeout(() => setHighlighted(highlightCode(highlighted.code, highlighted.language, highlighted)))
    return () => clearTimeout(timer)
  }, [highlighted])

  return [...highlighted.parts, highlighted.rest].map((tokens, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a part never changes its place
    <Part key={i} tokens={tokens} />
  ))
}
