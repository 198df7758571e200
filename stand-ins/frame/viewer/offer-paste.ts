/** What the person's own clipboard holds, with the type of each part. Images are in Base64. */
export type Pasted = [type: string, data: string][]

/**
 * Runs in a window's page, so it may use nothing from outside itself. A page may want more than the words: pictures, or
 * where links lead. Answers whether it has taken them.
 */
export function offerPaste(pasted: Pasted): boolean {
  const clipboardData = new DataTransfer()
  for (const [type, data] of pasted)
    if (type.startsWith('image/')) {
      const bytes = Uint8Array.from(atob(data), (byte) => byte.charCodeAt(0))
      clipboardData.items.add(new File([bytes], `image.${type.slice(6)}`, { type }))
    } else clipboardData.setData(type, data)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true, composed: true })
  return !(document.activeElement ?? document.body).dispatchEvent(event)
}
