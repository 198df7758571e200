// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createDraftStore, listUnsavedForms } from './unsaved-work.ts'

test('lists a draft as unsaved unless the desk that it belongs to was deleted', async () => {
  let desks = ['roses', 'tides']
  const notes = createDraftStore<string>({
    exists: async (desk) => {
      if (desk === 'far') throw new Error('It is asleep.')
      return desks.includes(desk)
    },
  })
  document.title = 'Agents'
  for (const desk of ['roses', 'tides', 'far']) notes.put(desk, 'Water at dawn', desk)
  expect(await listUnsavedForms()).toEqual(['Agents · roses', 'Agents · tides', 'Agents · far'])
  desks = ['tides']
  expect(await listUnsavedForms()).toEqual(['Agents · tides', 'Agents · far'])
  desks = ['roses']
  notes.put('far', undefined)
  // `true` means that the user is already being asked. Nothing is looked up again then, so the text of the deleted desk
  // is still listed.
  expect(await listUnsavedForms(true)).toEqual(['Agents · tides'])
  expect(await listUnsavedForms()).toEqual(['Agents · roses'])
})
