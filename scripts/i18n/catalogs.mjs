// Writes the tables of texts: the English one from the pages' sources, and from it one for each language.
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { root } from '../setup.mjs'
import { toCompiledForm, withExactSingular } from './compiled-form.mjs'
import { extractMessages } from './extract.mjs'

const FOLDER = join(root, 'src/i18n')

export const LOCALES = 'en es fr de it pt id ms vi hi ja ko ru tr zh-CN zh-TW'.split(' ')

const readTable = (path) => (existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {})

/** Several builds may run at once, and each must find whole files. */
function writeTable(path, entries) {
  const sorted = [...entries].sort(([a], [b]) => (a < b ? -1 : 1))
  const text = `${JSON.stringify(Object.fromEntries(sorted), null, 2)}\n`
  if (existsSync(path) && readFileSync(path, 'utf8') === text) return
  mkdirSync(dirname(path), { recursive: true })
  const draft = `${path}.${process.pid}`
  try {
    writeFileSync(draft, text)
    renameSync(draft, path)
  } finally {
    rmSync(draft, { force: true })
  }
}

/** Every default in its compiled form, and what is wrong with those left out. */
export function readEnglish({ messages, problems } = extractMessages()) {
  const found = [...problems]
  const english = new Map()
  for (const [id, { text, place }] of messages) {
    try {
      english.set(id, toCompiledForm(text))
    } catch (error) {
      found.push(`${place}: "${id}" is no ICU message: ${error.message}`)
    }
  }
  return { english, problems: found }
}

/** Whether the language's "one" is the number 1 and no other. */
function isOneExact(locale) {
  const rules = new Intl.PluralRules(locale)
  const isOne = (count) => rules.select(count) === 'one'
  return isOne(1) && ![0, 0.5, 1.5, 21, 101].some(isOne)
}

/** A language's own texts, and the English ones that they were made from. */
export function readTranslations(locale) {
  const folder = join(FOLDER, 'translations')
  return { texts: readTable(join(folder, `${locale}.json`)), madeFrom: readTable(join(folder, 'en.json')) }
}

/** The texts of a language; English ones where there is no translation, or only one of an earlier text. */
export function compileCatalog(locale, english, { texts, madeFrom } = readTranslations(locale)) {
  const untranslated = isOneExact(locale) ? (text) => text : withExactSingular
  return Array.from(english, ([id, text]) => [
    id,
    Object.hasOwn(texts, id) && madeFrom[id] === text ? texts[id] : untranslated(text),
  ])
}

/** The first step: reads the sources. */
export function extract() {
  const { english, problems } = readEnglish()
  writeTable(join(FOLDER, 'messages/en.json'), english)
  compile()
  return problems
}

/** The second: makes the tables that the pages load. */
export function compile() {
  const english = new Map(Object.entries(readTable(join(FOLDER, 'messages/en.json'))))
  for (const locale of LOCALES) writeTable(join(FOLDER, `compiled/${locale}.json`), compileCatalog(locale, english))
}
