// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { RawIntlProvider } from 'react-intl'
import { afterEach, expect, test, vi } from 'vitest'
import { MEMFREE_NEVER_TOUCH, MEMFREE_SHOW_APPS_MIN_MB } from '../../../../shared/memory/memory-free-settings.ts'
import { engine, intl, pass, setStage } from '../../../serving/macs/scripted-engine.fixture.ts'
import { MemoryFreeSettings } from './memory-free-settings.tsx'

const { write } = vi.hoisted(() => ({ write: vi.fn() }))
vi.mock('../../../engine-client/configuration/config.ts', () => ({
  acpReadConfig: async () => null,
  acpUpsertConfig: write,
}))
vi.mock(
  '../../../engine-client/connection/engine-connection.ts',
  () => import('../../../serving/macs/scripted-engine.fixture.ts'),
)
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const field = (name: string) => screen.getByTestId<HTMLInputElement>(`memfree-${name}-input`)
const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } })
const settle = () => act(() => pass())
function add(entry: string) {
  type('never-touch', entry)
  fireEvent.submit(field('never-touch'))
}

test('shows the last saved memory settings again if saving changes fails', async () => {
  setStage()
  engine.answers.memoryHolders = () => ({ groups: [{ id: 'app:mail', label: 'Mail (build)' }] })
  render(
    <RawIntlProvider value={intl}>
      <MemoryFreeSettings />
    </RawIntlProvider>,
  )
  await settle()
  type('min-mb', '12.4')
  fireEvent.blur(field('min-mb'))
  add(' mail ')
  await settle()
  expect(write.mock.calls).toEqual([
    [MEMFREE_SHOW_APPS_MIN_MB, 12],
    [MEMFREE_NEVER_TOUCH, ['mail']],
  ])

  write.mockRejectedValue(new Error('The disk is full.'))
  add('Notes')
  add('Atlas')
  expect(screen.getAllByRole('listitem')).toHaveLength(3)
  await settle()
  expect(screen.getByRole('listitem').textContent).toBe('mailmatches Mail')
  expect(screen.getByRole('alert').textContent).toBe('Could not save this setting: The disk is full.')
  expect([field('min-mb').value, field('never-touch').value]).toEqual(['12', 'Notes'])

  // This save is still pending when a later one succeeds, and fails only then.
  let refuse = (_: Error) => {}
  write.mockReset().mockImplementationOnce(() => new Promise((_, reject) => (refuse = reject)))
  type('min-mb', '40')
  fireEvent.blur(field('min-mb'))
  add('Notes')
  await settle()
  expect(screen.queryByRole('alert')).toBeNull()
  refuse(new Error('No room.'))
  await settle()
  expect(screen.getByRole('alert').textContent).toBe('Could not save this setting: No room.')
})
