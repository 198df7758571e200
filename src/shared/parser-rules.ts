import type { Construct, Extension, TokenizeContext } from 'micromark-util-types'
import type {} from 'remark-parse'
import type { Processor } from 'unified'

/** For rules of the markdown parser, which reads a text by the codes of its characters. */

/** The parser has numbers below that of a tab for the ends of lines. */
const TAB = -2
export const isLineEnd = (code: number | null) => code === null || code < TAB

/** Nothing for what is no character of the text. */
export const characterOf = (code: number | null) => (code !== null && code > 0 ? String.fromCharCode(code) : '')

/** A plugin with rules that are tried before those that the parser has. */
export const syntaxOf = (syntax: Extension) =>
  function addSyntax(this: Processor) {
    this.data('micromarkExtensions', [...(this.data('micromarkExtensions') ?? []), syntax])
  }

/** The parser's own rule of that name, for a rule that is tried in its place. */
export function ownRule(
  { parser }: TokenizeContext,
  kind: 'contentInitial' | 'flow' | 'text',
  code: number | 'null',
  name: string,
): Construct {
  return [parser.constructs[kind][code] ?? []].flat().find((rule) => rule.name === name)!
}
