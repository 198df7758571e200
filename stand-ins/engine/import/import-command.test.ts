import { expect, it } from 'vitest'
import { withImportedPart } from './import-command.ts'

const first = withImportedPart('Mine, before.', 'Old')

it('replaces its own part of the hints, whatever the file quotes', () => {
  const quoting = withImportedPart(`${first}Mine, after.`, withImportedPart('', 'Quoted $& text'))
  expect(withImportedPart(quoting, 'New')).toBe(`${first.replace('Old', 'New')}Mine, after.`)
})

it.each([/<!-- End.*/, /<!-- Imported.*/])('wipes nothing when the mark %s was deleted', (mark) => {
  const edited = `${first.replace(mark, '')}Mine, after.`
  expect(withImportedPart(withImportedPart(edited, 'New'), 'Newer')).toBe(withImportedPart(edited, 'Newer'))
  expect(withImportedPart(edited, 'New')).toContain(edited)
})
