import type { Element, ElementContent, Nodes, Root } from 'hast'
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import Markdown, { defaultUrlTransform, type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { embeddedPicture } from './pdf-pictures.ts'
import { plainAddress } from './picture-file.ts'
import { FROM_RIGHT } from './text-direction.ts'

const BLOCKS = /^(p|h[1-6]|ul|ol|table|th|td|blockquote|section)$/

const textOf = (node: Nodes): string =>
  node.type === 'text' ? node.value : 'children' in node ? node.children.map(textOf).join('') : ''

/** The first letter tells from which side a text runs; one without letters runs like what is around it. */
function directionOf(text: string): 'rtl' | 'ltr' | undefined {
  const letter = /\p{L}/u.exec(text)?.[0]
  if (letter) return FROM_RIGHT.test(letter) ? 'rtl' : 'ltr'
}

/** What people write in Markdown for want of a sign. Everything else in angle brackets is text. */
const TAGS =
  'a b big blockquote br center code del details div em h1 h2 h3 h4 h5 h6 hr i img ins kbd li mark ol p pre s small span strong sub summary sup table tbody td tfoot th thead tr u ul'
const COMMENT_OR_TAG = new RegExp(`<!--[\\s\\S]*?(?:-->|$)|<(/?)(${TAGS.replaceAll(' ', '|')})(\\s[^<>]*)?/?>`, 'gi')
const ATTRIBUTE = /\b(src|alt|href|colspan|rowspan|align)\s*=\s*(?:"([^"<>]*)"|'([^'"<>]*)')/gi

/** Two codes that are never letters stand around the number of such a tag until the page is written. */
const MARKED_TAG = /\uFDD0(\d+)\uFDD1/g

const element = (tagName: string, properties: Element['properties'], text = ''): Element => ({
  type: 'element',
  tagName,
  properties,
  children: text ? [{ type: 'text', value: text }] : [],
})

/** The text as a page, with its first heading. Pictures lie beside the file or in the chat's folder. */
export function toHtml(markdown: string, file: string): { html: string; title: string } {
  const tags: string[] = []
  let title = ''

  const picture = (source: string, alt: string) => {
    const src = embeddedPicture(source, file)
    return element('img', { ...(src && { src }), alt, dataSource: plainAddress(source) })
  }

  const tagNode = (slash: string, name: string, attributes: string): ElementContent => {
    const given = Object.fromEntries(
      [...attributes.matchAll(ATTRIBUTE)].map(([, key, value, other]) => [key!.toLowerCase(), value ?? other ?? '']),
    )
    if (name === 'img') return picture(given.src ?? '', given.alt ?? '')
    const { src, alt, ...kept } = given
    if (!/^(https?|mailto):/i.test(kept.href ?? '')) delete kept.href
    const words = slash ? [] : Object.entries(kept).map(([key, value]) => ` ${key}="${value}"`)
    // A closed one would hide its text on paper.
    const shown = /^(details|summary)$/.test(name) ? 'div' : name
    return { type: 'text', value: `\uFDD0${tags.push(`<${slash}${shown}${words.join('')}>`) - 1}\uFDD1` }
  }

  const fromHtml = (html: string): ElementContent[] => {
    const nodes: ElementContent[] = []
    let end = 0
    const addText = (value: string) => value && nodes.push({ type: 'text', value })
    for (const { 0: whole, 1: slash, 2: name, 3: attributes = '', index } of html.matchAll(COMMENT_OR_TAG)) {
      addText(html.slice(end, index))
      end = index + whole.length
      if (name) nodes.push(tagNode(slash!, name.toLowerCase(), attributes))
    }
    addText(html.slice(end))
    return nodes
  }

  const prepare = (nodes: ElementContent[]): ElementContent[] =>
    nodes.flatMap((node) => {
      if ('value' in node) return (node.type as string) === 'raw' ? fromHtml(node.value) : node
      const { tagName, properties } = node
      if (tagName === 'img') return picture(String(properties.src ?? ''), String(properties.alt ?? ''))
      if (tagName === 'input')
        return properties.checked
          ? element('span', { className: ['task', 'done'] }, '[x]')
          : element('span', { className: ['task'] }, '[ ]')
      // Paper has no way back.
      if ('dataFootnoteBackref' in properties) return []
      if (BLOCKS.test(tagName)) Object.assign(properties, { dir: directionOf(textOf(node)) })
      if (/^h\d$/.test(tagName)) title ||= textOf(node).trim()
      return { ...node, children: prepare(node.children) }
    })

  const settings: Options = {
    remarkPlugins: [remarkGfm],
    remarkRehypeOptions: { footnoteLabel: ' ' },
    rehypePlugins: [() => (tree: Root) => ({ ...tree, children: prepare(tree.children as ElementContent[]) })],
    urlTransform: (url, key) => (key === 'src' ? url : defaultUrlTransform(url)),
  }
  const printable = markdown.replace(/[^\P{Cc}\t\n\r]|[\uFDD0\uFDD1]/gu, '')
  const text = createElement(Markdown, settings, printable)
  return { html: renderToStaticMarkup(text).replace(MARKED_TAG, (_, i) => tags[i]!), title }
}
