const FIELDS = 'textarea, input:is([type="text"], [type="search"], :not([type])), [contenteditable="true"]'

/** The field in which one would type now: that of the chat that is seen, or else the first beside the sidebar. */
export function focusComposer() {
  const fields = [...document.querySelectorAll<HTMLElement>(FIELDS)].filter((field) =>
    field.checkVisibility({ visibilityProperty: true }),
  )
  const composer = fields.find((field) => field.closest('[data-testid="chat-input-card"]'))
  const field = composer ?? fields.find((other) => !other.closest('[data-testid="nav-frame"]'))
  field?.focus()
}

/** For when a card has gone with the focus. Whoever has gone on elsewhere meanwhile stays there. */
export function focusComposerIfLost() {
  if (document.activeElement?.matches('body, :disabled')) focusComposer()
}

/** For what a button of the chat has done. It goes with its press in most places, and one writes on. */
export function focusComposerAfterPress() {
  if (document.activeElement?.matches('body, :disabled, [data-testid="conversation-pane"] button')) focusComposer()
}
