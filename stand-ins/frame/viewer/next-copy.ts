/** What was copied, by its type: `text/plain`, and `text/html` where there is some. */
export type Copied = Record<string, string>

/**
 * Runs in a window's page, so it may use nothing from outside itself. Resolves with the next thing that is copied there,
 * by key, menu or button: Chromium's clipboard off screen is one of its own, of which the person has nothing.
 */
export function nextCopy(): Promise<Copied> {
  const TYPES = ['text/plain', 'text/html']
  const key = Symbol.for('frame.copies')
  const page = window as { [key]?: ((copied: Copied) => void)[] }
  if (!page[key]) {
    page[key] = []
    const tell = (copied: Copied) => {
      if (copied['text/plain']) for (const waiting of page[key]!.splice(0)) waiting(copied)
    }
    for (const name of ['copy', 'cut'] as const)
      addEventListener(name, ({ defaultPrevented, clipboardData }) => {
        const text = defaultPrevented ? clipboardData?.getData('text/plain') : getSelection()?.toString()
        tell({ 'text/plain': text ?? '' })
      })
    // The pages of dialogs have none.
    const clipboard = navigator.clipboard as Clipboard | undefined
    if (clipboard) {
      const { write, writeText } = clipboard
      clipboard.writeText = async (text) => {
        await writeText.call(clipboard, text)
        tell({ 'text/plain': text })
      }
      clipboard.write = async (items) => {
        await write.call(clipboard, items)
        const copied: Copied = {}
        for (const item of items)
          for (const type of TYPES)
            if (item.types.includes(type)) copied[type] = await (await item.getType(type)).text()
        tell(copied)
      }
    }
  }
  return new Promise((resolve) => page[key]!.push(resolve))
}
