// Holds texts to their rules: English ones must format, and a translation must carry what the English one carries.
import { parse } from '@formatjs/icu-messageformat-parser'
import { createIntl } from 'react-intl'
import { LOCALES, readEnglish, readTranslations } from './catalogs.mjs'
import { hoist, isSelector, TYPE } from './compiled-form.mjs'

/** Names of products, makers, formats and machines are the same in every language. */
const KEPT_NAMES = [
  ...['Vesk', 'Quorvane', 'Mac', 'MLX', 'MCP', 'macOS', 'Metal', 'Thunderbolt', 'Finder', 'Dovuziva', 'LM Studio'],
  ...['Hugging Face', 'Claude Code', 'OpenAI', 'Groq', 'vLLM', 'llama.cpp', 'Vivod', 'Tarrock'],
  ...['API', 'HTTP', 'STDIO', 'URL', 'JSON', 'GPU', 'CPU'],
]
const KEPT_SIGNS = [' · ', '→', '✓', '{{', '}}']

const KINDS = { [TYPE.argument]: 'text', [TYPE.number]: 'number', [TYPE.select]: 'choice', [TYPE.plural]: 'count' }

/** Every way through a message: the options chosen, what the text then holds, and the text itself. */
function* pathsOf(message, chosen = []) {
  const [only] = message
  if (only && isSelector(only)) {
    const kind = only.type === TYPE.select ? 'select' : 'plural'
    for (const [key, { value }] of Object.entries(only.options))
      yield* pathsOf(value, [...chosen, { kind, name: only.value, key, ordinal: only.pluralType === 'ordinal' }])
    return
  }
  const parts = new Set()
  const owner = chosen.findLast(({ kind }) => kind === 'plural')?.name
  const read = (elements) =>
    elements
      .map(({ type, value, children }) => {
        if (type === TYPE.literal) return value
        if (type === TYPE.tag) {
          parts.add(`<${value}>`)
          return read(children)
        }
        parts.add(`{${type === TYPE.pound ? owner : value}}`)
        return '\uFFFC'
      })
      .join('')
  const text = read(message)
  yield { chosen, parts, text }
}

const paths = (text) => [...pathsOf(hoist(parse(text)))]

const stepsOf = (path, kind) => path.chosen.filter((step) => step.kind === kind)
const keyOf = (path, kind, name) => path.chosen.find((step) => step.kind === kind && step.name === name)?.key

/** The English text that a path of a translation stands for: the same choices, and "other" where English has no such plural. */
function counterpart(path, english) {
  const fits = english.filter((candidate) =>
    stepsOf(candidate, 'select').every(({ name, key }) => (keyOf(path, 'select', name) ?? key) === key),
  )
  const rank = (candidate) =>
    stepsOf(candidate, 'plural').reduce((sum, { name, key }) => {
      const own = keyOf(path, 'plural', name) ?? 'other'
      return sum + (key === own ? 2 : key === 'other' ? 1 : -9)
    }, 0)
  return fits.sort((a, b) => rank(b) - rank(a))[0]
}

const keysBySelector = (all, kind) => {
  const keys = new Map()
  for (const path of all)
    for (const { name, key } of stepsOf(path, kind)) keys.set(name, (keys.get(name) ?? new Set()).add(key))
  return keys
}

/** What each argument is used as. */
function usesIn(message, uses = new Map()) {
  for (const { type, value, children, options, pluralType } of message) {
    const kind = pluralType === 'ordinal' ? 'rank' : KINDS[type]
    if (kind) uses.set(value, (uses.get(value) ?? new Set()).add(kind))
    for (const inner of [children, ...Object.values(options ?? {}).map((option) => option.value)])
      if (inner) usesIn(inner, uses)
  }
  return uses
}

/** A count may also be written plainly, where the language has no plural for it. */
const fitsUse = (kind, known) =>
  known.has(kind) || (['text', 'number'].includes(kind) && (known.has('count') || known.has('rank')))

const missingFrom = (wanted, given) => [...wanted].filter((item) => !given.has(item))

const edgesOf = (text) => [text.match(/^\s*/)[0], text.match(/\s*$/)[0], text.split('\n').length].join('|')

/** What is wrong with a translation, in a few words each. */
export function translationFaults(locale, english, translation) {
  let own
  try {
    own = paths(translation)
  } catch (error) {
    return [`is no ICU message: ${error.message}`]
  }
  const source = paths(english)
  const faults = new Set()

  const sourceSelects = keysBySelector(source, 'select')
  const ownSelects = keysBySelector(own, 'select')
  for (const name of new Set([...sourceSelects.keys(), ...ownSelects.keys()])) {
    const [wanted, given] = [sourceSelects.get(name) ?? new Set(), ownSelects.get(name) ?? new Set()]
    if (missingFrom(wanted, given).length + missingFrom(given, wanted).length > 0)
      faults.add(`has other choices for {${name}} than English`)
  }

  const sourcePlurals = keysBySelector(source, 'plural')
  for (const [name, keys] of keysBySelector(own, 'plural')) {
    const isOrdinal = own.some(({ chosen }) => chosen.some((step) => step.name === name && step.ordinal))
    const { pluralCategories } = new Intl.PluralRules(locale, {
      type: isOrdinal ? 'ordinal' : 'cardinal',
    }).resolvedOptions()
    const exact = new Set([...(sourcePlurals.get(name) ?? [])].filter((key) => key.startsWith('=')))
    const unknown = [...keys].filter((key) => !exact.has(key) && !pluralCategories.includes(key))
    if (unknown.length > 0) faults.add(`has plural forms that the language lacks: ${unknown.join(', ')}`)
    if (missingFrom(exact, keys).length > 0) faults.add(`lacks ${missingFrom(exact, keys).join(', ')} for {${name}}`)
  }

  const sourceUses = usesIn(parse(english))
  for (const [name, kinds] of usesIn(parse(translation)))
    for (const kind of kinds)
      if (!fitsUse(kind, sourceUses.get(name) ?? kinds)) faults.add(`has {${name}} as a ${kind}, unlike English`)

  const allParts = new Set(source.flatMap(({ parts }) => [...parts]))
  for (const path of own) {
    const match = counterpart(path, source)
    if (!match) continue
    for (const part of missingFrom(match.parts, path.parts)) faults.add(`lacks ${part}`)
    for (const part of missingFrom(path.parts, allParts)) faults.add(`has ${part}, which English lacks`)
    if (edgesOf(match.text) !== edgesOf(path.text)) faults.add('has other line breaks or outer blanks than English')
    for (const name of KEPT_NAMES) {
      const isNamed = new RegExp(`(?<![\\w.])${name.replace('.', '\\.')}s?(?![\\w])`).test(match.text)
      if (isNamed && !path.text.includes(name)) faults.add(`translates the name ${name}`)
    }
    for (const sign of KEPT_SIGNS)
      if (match.text.split(sign).length !== path.text.split(sign).length)
        faults.add(`has other signs "${sign}" than English`)
  }
  return [...faults]
}

/** One set of values for each way through the message, and for numbers that languages count apart. */
function* sampleValues(message) {
  const selectors = new Map()
  const values = {}
  const visit = (elements) => {
    for (const { type, value, children, options } of elements) {
      if (type === TYPE.argument) values[value] ??= 'x'
      if (type === TYPE.number) values[value] = 3
      if (type === TYPE.tag) {
        values[value] = (chunks) => chunks.join('')
        visit(children)
      }
      if (!options) continue
      const own = type === TYPE.select ? Object.keys(options) : [0, 1, 2, 3, 21]
      selectors.set(value, [...new Set([...(selectors.get(value) ?? []), ...own])])
      for (const option of Object.values(options)) visit(option.value)
    }
  }
  visit(message)
  const longest = Math.max(1, ...Array.from(selectors.values(), (own) => own.length))
  for (let turn = 0; turn < longest; turn++)
    yield { ...values, ...Object.fromEntries(Array.from(selectors, ([name, own]) => [name, own[turn % own.length]])) }
}

/** Tells whether the library that draws the texts can make sentences of one; undefined when it can. */
export function createFormatCheck(locale) {
  let fault
  const onError = (error) => {
    fault ??= error.message.split('\n')[0]
  }
  const intl = createIntl({ locale, defaultLocale: locale, onError })
  return (text) => {
    fault = undefined
    for (const values of sampleValues(parse(text))) intl.formatMessage({ id: 'text', defaultMessage: text }, values)
    return fault
  }
}

/** Everything that is wrong with the texts of the pages, a line each. */
export function check() {
  const { english, problems } = readEnglish()
  const formatFault = createFormatCheck('en')
  for (const [id, text] of english) {
    const fault = formatFault(text)
    if (fault) problems.push(`"${id}" cannot be formatted: ${fault}`)
  }
  for (const locale of LOCALES) {
    const { texts, madeFrom } = readTranslations(locale)
    const formatFault = createFormatCheck(locale)
    for (const [id, text] of locale === 'en' ? [] : Object.entries(texts)) {
      const source = english.get(id)
      const faults = []
      if (source === undefined) faults.push('is no longer a text of the pages')
      else if (madeFrom[id] !== source) faults.push('translates an earlier text')
      else faults.push(...translationFaults(locale, source, text))
      const fault = faults.length === 0 && formatFault(text)
      if (fault) faults.push(`cannot be formatted: ${fault}`)
      for (const line of faults) problems.push(`${locale}: "${id}" ${line}.`)
    }
  }
  return problems
}
