// The labels of controls and pages, which other texts name: whoever reads "Press New agent" must find that button.
import { keyOf } from './translations.mjs'

const MAX_WORDS = 9

/** What other texts call a control whose text this is; undefined for what is no label. */
const labelOf = (text) =>
  text.length <= 60 && /^[\p{Lu}+]/u.test(text) && !/[{}<>.!?:,\n]/.test(text.replace(/\.\.\.$/, ''))
    ? text.replace(/(?:…|\.\.\.)$/, '').trim()
    : undefined

/** Names that are the same in every language are no labels, nor are their parts. */
const NAMES = new Set([
  ...['Vesk', 'MLX', 'HTTP', 'STDIO', 'GB', 'YAML', 'OK', 'Python', 'Daviz', 'Dovuziva', 'Hugging Face', 'LM Studio'],
  ...['Quorvane MLX', 'Quorvane Link', 'Link', 'Voruv Ozod', 'Preflight'],
])

/** The title of a tour's step is something that the tour says, in its own voice, and names no control. */
export const isSpoken = (id) => /^veskTour\.(?!settings\.(?:title|autoTitle)$).*title$/i.test(id)

/** Whether a text names a control as one of its places does. Endings may follow; an unknown label is nobody's fault. */
export const holdsLabel = (text, own) =>
  own.length === 0 || own.some((name) => text.toLowerCase().includes(name.toLowerCase()))

export function createLabels(english) {
  const idsOf = new Map()
  for (const [id, text] of english) {
    const label = isSpoken(id) || text.startsWith('Vesk’s ') ? undefined : labelOf(text)
    if (label && label.split(' ').length <= MAX_WORDS) idsOf.set(label, [...(idsOf.get(label) ?? []), id])
  }

  /** The labels that a text names: with a capital though no sentence begins there, or in quotation marks. */
  function namedIn(text) {
    const found = new Set()
    // In Reset All Shortcuts or Restart Required every word has one.
    if (!/(?:^|\s)\p{Ll}/u.test(text)) return []
    let end = 0
    for (const { index } of text.matchAll(/(?<=[\p{Ll}\p{N},;)}>→›·—] |[“"‘(])(?<!Claude )(?=[\p{Lu}+])/gu)) {
      if (index < end) continue
      const words = text.slice(index).split(' ', MAX_WORDS)
      for (let count = words.length; count > 0; count--) {
        const part = words.slice(0, count).join(' ')
        const label = [part, part.replace(/[^\p{L}\p{N})]+$/u, ''), part.replace(/[^\p{L}\p{N}]+$/u, '')].find(
          (name) => NAMES.has(name) || (idsOf.has(name) && name !== text),
        )
        if (!label) continue
        if (!NAMES.has(label)) found.add(label)
        end = index + label.length
        break
      }
    }
    return [...found]
  }

  const named = new Set()
  for (const text of english.values()) for (const label of namedIn(text)) named.add(label)
  const isPlace = (id) => /^navigation\.|\.(?:title|heading|tab\w*)$/.test(id)

  return {
    namedIn,

    /** What is translated first: the texts that others name, that stand in several places, or over a page or a tab. */
    first: new Set(
      Array.from(idsOf)
        .filter(([label, ids]) => named.has(label) || ids.length > 1 || ids.some(isPlace))
        .flatMap(([, ids]) => ids),
    ),

    /** Answers how a language writes a label; several answers where its places differ, the commonest first. */
    settledIn(translations) {
      const known = new Map()
      return (label) => {
        if (!known.has(label)) {
          const counts = new Map()
          for (const id of idsOf.get(label) ?? []) {
            const text = translations[keyOf(id, english.get(id))]?.replace(/(?:…|\.\.\.)$/, '')
            if (text) counts.set(text, (counts.get(text) ?? 0) + 1)
          }
          known.set(
            label,
            [...counts].sort((a, b) => b[1] - a[1]).map(([text]) => text),
          )
        }
        return known.get(label)
      }
    },
  }
}
