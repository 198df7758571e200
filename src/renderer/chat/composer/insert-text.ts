/** The browser stands still for seconds while it types hundreds of lines. */
const MOST_LINES = 50

/** Puts a text in place of a part of the box's own, as if it had been typed: unless it is long, it can be undone. */
export function insertText(box: HTMLTextAreaElement, text: string, start = box.selectionStart, end = box.selectionEnd) {
  box.focus()
  box.setSelectionRange(start, end)
  if (text.split('\n', MOST_LINES + 1).length <= MOST_LINES) {
    document.execCommand('insertText', false, text)
    return
  }
  box.setRangeText(text, start, end, 'end')
  box.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText' }))
}
