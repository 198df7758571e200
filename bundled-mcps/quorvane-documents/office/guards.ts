import type { Element } from '@xmldom/xmldom'
import { allOf, attributeOf, type OfficePackage } from './package.ts'

/** What Word lets people do with a protected document. */
const ALLOWED: Record<string, string> = {
  readOnly: 'only read it',
  comments: 'only comment on it',
  forms: 'only fill in its form',
}

/** A protection can be there and not be in force. */
export const isEnforced = (protection: Element | undefined): boolean =>
  ['1', 'true', 'on'].includes(attributeOf(protection, 'enforcement') ?? '')

/** How people guard a file against changes. These are made all the same, but nobody should have to find that out. */
export function guardRemarks(pack: OfficePackage): string[] {
  const main = pack.xml(pack.main())
  const settings = pack.relatedXml(pack.main(), 'settings')
  const protection = settings && allOf(settings, 'documentProtection')[0]
  const allowed = isEnforced(protection) ? ALLOWED[attributeOf(protection, 'edit') ?? ''] : undefined
  // Each program has its own name for the wish that a file is opened for reading only.
  const wishes = [main, settings].flatMap((part) =>
    part ? ['writeProtection', 'modifyVerifier', 'fileSharing'].flatMap((name) => allOf(part, name)) : [],
  )
  const properties = pack.relatedXml('', 'custom-properties')
  const final = properties && allOf(properties, 'property').find((one) => attributeOf(one, 'name') === '_MarkAsFinal')
  const remarks = [
    pack.relations('').some(({ type }) => type === 'origin') &&
      'It had been signed: Office programs will say that it was changed after that.',
    allowed && `It is protected against changes: Word lets people ${allowed}.`,
    wishes.length > 0 && 'It is meant to be opened for reading only.',
    /1|true/.test(final?.textContent ?? '') && 'It had been marked as final.',
  ]
  return remarks.filter((remark) => typeof remark === 'string')
}
