import { isCellInArea, type Place, parseArea, readTagAttribute, type SheetText } from './sheet-text.ts'

/**
 * Returns a function that tells whether a cell is locked, or undefined if the sheet isn't protected. Usually, only the
 * cells to fill in are unlocked.
 */
export function createLockCheck(sheet: SheetText): ((place: Place, isLocked: boolean) => boolean) | undefined {
  const rest = sheet.xmlAfterRows()
  const [, protection = ''] = /<(?:[\w.-]+:)?sheetProtection(\s[^>]*)>/.exec(rest) ?? []
  if (!/1|true/.test(readTagAttribute(protection, 'sheet') ?? '')) return undefined
  const free = Array.from(rest.matchAll(/<(?:[\w.-]+:)?protectedRange(\s[^>]*)>/g), ([, tag = '']) => tag)
    .filter((tag) => !/\s(?:password|hashValue)=/.test(tag))
    .flatMap((tag) => (readTagAttribute(tag, 'sqref') ?? '').split(' ').filter(Boolean).map(parseArea))
  return (place, isLocked) => isLocked && !free.some((area) => isCellInArea(area, place))
}
