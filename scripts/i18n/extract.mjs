// Finds all UI strings in the pages' sources: objects and elements with an ID and an English default.
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { parseAst } from 'vite'
import { root } from '../setup.mjs'

const FOLDERS = ['src/renderer', 'src/shared']

const isPageSource = (name) => /\.tsx?$/.test(name) && !/\.(test|d)\.tsx?$/.test(name)

/**
 * Returns the value of a string literal. Returns undefined for strings that are put together from several pieces,
 * because the compiler couldn't check them.
 */
function textOf(node) {
  switch (node?.type) {
    case 'Literal':
      return typeof node.value === 'string' ? node.value : undefined
    case 'TemplateLiteral':
      return node.expressions.length === 0 ? node.quasis[0].value.cooked : undefined
    case 'JSXExpressionContainer':
      return textOf(node.expression)
  }
}

function fieldsOf(node) {
  if (node.type === 'ObjectExpression') return node.properties.map(({ key, value }) => [key?.name ?? key?.value, value])
  if (node.type === 'JSXOpeningElement') return node.attributes.map(({ name, value }) => [name?.name, value])
}

function* descriptorsIn(node, isTyped = false) {
  if (Array.isArray(node)) for (const child of node) yield* descriptorsIn(child, isTyped)
  if (typeof node?.type !== 'string') return
  const fields = Object.fromEntries(fieldsOf(node) ?? [])
  if (fields.id && fields.defaultMessage)
    yield { id: textOf(fields.id), text: textOf(fields.defaultMessage), start: node.start, isTyped }
  const isBelowTyped = isTyped || node.callee?.name === 'defineMessages'
  for (const child of Object.values(node)) if (typeof child === 'object') yield* descriptorsIn(child, isBelowTyped)
}

/** Returns all UI strings by ID, and problems with the way they are written. */
export function extractMessages(folders = FOLDERS.map((folder) => join(root, folder))) {
  const messages = new Map()
  const problems = []
  for (const folder of folders) {
    for (const name of readdirSync(folder, { recursive: true }).filter(isPageSource).sort()) {
      const path = join(folder, name)
      const source = readFileSync(path, 'utf8')
      if (!source.includes('defaultMessage')) continue
      for (const { id, text, start, isTyped } of descriptorsIn(parseAst(source, { lang: 'tsx' }))) {
        const place = `${relative(root, path)}:${source.slice(0, start).split('\n').length}`
        const known = messages.get(id)
        if (id === undefined || text === undefined)
          problems.push(`${place}: the id and the default of a text must be written out in one piece.`)
        else if (!/^[a-z]\w*(\.\w+)+$/i.test(id))
          problems.push(`${place}: "${id}" is not an id of the form namespace.key.`)
        else if (!isTyped && /\{|<\//.test(text))
          problems.push(`${place}: "${id}" takes values: put it into defineMessages, so that they are checked.`)
        else if (known && known.text !== text) problems.push(`${place}: "${id}" has another default in ${known.place}.`)
        else if (!known) messages.set(id, { text, place })
      }
    }
  }
  return { messages, problems }
}
