/** Puts a text in place of a part of the box's own, as if it had been typed: it can be undone. */
export function insertText(box: HTMLTextAreaElement, text: string, start = box.selectionStart, end = box.selectionEnd) {
  box.focus()
  box.setSelectionRange(start, end)
  document.execCommand('insertText', false, text)
}
