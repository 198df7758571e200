import type { Element } from '@xmldom/xmldom'
import {
  type DataField,
  findDataFields,
  findFieldResults,
  getPieceText,
  isTextLocked,
  markControlAsFilledIn,
} from '../office/data-fields.ts'
import { findAncestor, type OfficePackage } from '../office/package.ts'
import {
  applyEdits,
  type ChangeTracker,
  createChangeTracker,
  type Edit,
  editWithoutTracking,
  hasOpenChanges,
  isTrackingOn,
} from '../word/tracked-changes.ts'
import type { Replacement } from './matches.ts'
import type { ReplacementReport } from './report.ts'

/** Matches fields that generate their text, rather than just containing it. */
const GENERATING_FIELD = /^(?!\s*(?:HYPERLINK|FORMTEXT)\b)/i

/** What all changes to a document share. */
export interface Writing {
  report: ReplacementReport
  /** The new texts, by the text to find. */
  terms: Map<string, string>
  /** By text element: its new text, and the edits that led to it. */
  edited: Map<Element, { text: string; edits: Edit[] }>
  /** The places that show stored data, by text element. */
  dataFields: Map<Element, DataField>
  /**
   * Text elements of fields, if the document tracks changes. They are changed without tracking, because some programs
   * would show the old text next to the new one.
   */
  untracked: Set<Element>
  /** Undefined if change tracking is off. */
  tracker: ChangeTracker | undefined
  /**
   * For text that others proposed. Changes to it are tracked even if tracking is off, because it must not change in
   * their name. Undefined if there is no such text.
   */
  proposalTracker: ChangeTracker | undefined
}

/** Prepares a document for changes. */
export function startWriting(
  pack: OfficePackage,
  parts: string[],
  replacements: Replacement[],
  report: ReplacementReport,
): Writing {
  const isTracking = isTrackingOn(pack)
  const hasProposals = !isTracking && hasOpenChanges(pack, parts)
  if (hasProposals) report.mention('openChanges')
  const tracker = isTracking || hasProposals ? createChangeTracker(pack, parts) : undefined
  return {
    report,
    terms: new Map(replacements.map(({ find, replace }) => [find, replace])),
    edited: new Map(),
    dataFields: findDataFields(pack, parts),
    untracked: isTracking ? findFieldResults(pack, parts, GENERATING_FIELD) : new Set(),
    tracker: isTracking ? tracker : undefined,
    proposalTracker: tracker,
  }
}

export function editElement(element: Element, edits: Edit[], writing: Writing): void {
  const { edited, untracked, report } = writing
  const before = getPieceText(element)
  if (isTextLocked(element)) report.mention('locked', before)
  if (before && untracked.has(element)) report.mention('untrackedFields', before)
  if (writing.tracker && !untracked.has(element)) report.mention('tracked')
  markControlAsFilledIn(element)
  edited.set(element, { text: applyEdits(before, edits), edits })
  const text = element.localName === 'noBreakHyphen' ? replaceHyphenElement(element) : element
  const isProposed = ['ins', 'moveTo'].some((name) => findAncestor(text, name))
  const tracker = isProposed ? writing.proposalTracker : writing.tracker
  if (tracker && !untracked.has(element)) tracker.replace(text, edits)
  else editWithoutTracking(text, edits)
}

/**
 * Replaces the element for a non-breaking hyphen with a text element, so that it can be changed. The character looks
 * the same.
 */
function replaceHyphenElement(sign: Element): Element {
  const text = sign.ownerDocument!.createElementNS(sign.namespaceURI, sign.tagName.replace('noBreakHyphen', 't'))
  text.textContent = '\u2011'
  sign.parentNode!.replaceChild(text, sign)
  return text
}
