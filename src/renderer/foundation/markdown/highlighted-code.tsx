import { memo, type ReactNode, useEffect, useState } from 'react'
import { highlightCode, type Token } from './code-highlighter'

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

const Tokens = memo(function Tokens({ tokens }: { tokens: readonly Token[] }) {
  return draw(tokens)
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
    <Tokens key={i} tokens={tokens} />
  ))
}
