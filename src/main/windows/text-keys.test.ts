import { EventEmitter } from 'node:events'
import { expect, it, onTestFinished, vi } from 'vitest'

const click = vi.hoisted(() => vi.fn())
vi.mock('electron', () => ({
  globalShortcut: { unregisterAll() {} },
  Menu: {
    getApplicationMenu: () => ({
      items: [
        {
          submenu: { items: [{ accelerator: 'CommandOrControl+/', enabled: true, click }, { accelerator: undefined }] },
        },
        { submenu: { items: [{ accelerator: 'CommandOrControl+F', enabled: true, click }] } },
      ],
    }),
  },
}))
const { sendTextKeysToMenu } = await import('./text-keys.ts')
const { captureShortcuts } = await import('./capture-shortcuts.ts')

it('handles menu shortcuts before a text field does, unless the user is recording a shortcut', () => {
  const { platform } = process
  onTestFinished(() => void Object.defineProperty(process, 'platform', { value: platform }))
  Object.defineProperty(process, 'platform', { value: 'linux' })
  const page = Object.assign(new EventEmitter(), { setIgnoreMenuShortcuts() {} })
  sendTextKeysToMenu(page as never)
  const isTaken = (input: object) => {
    const event = { preventDefault: vi.fn() }
    page.emit('before-input-event', event, { type: 'keyDown', control: true, ...input })
    return event.preventDefault.mock.calls.length > 0
  }
  expect(isTaken({ key: '/' })).toBe(true)
  expect(click).toHaveBeenCalledOnce()
  expect([{ key: '/', shift: true }, { key: '/', type: 'keyUp' }, { key: '\\' }, { key: 'f' }].some(isTaken)).toBe(
    false,
  )
  captureShortcuts(page as never, () => {})
  expect(isTaken({ key: '/' })).toBe(false)
  expect(click).toHaveBeenCalledOnce()
})
