const isInDropZone = ({ target }: Event) =>
  target instanceof Element && target.closest('[data-drop-zone="true"]') !== null

function cancelEvent(event: Event) {
  event.preventDefault()
  event.stopPropagation()
}

const cancelOutsideDropZone = (event: Event) => {
  if (!isInDropZone(event)) cancelEvent(event)
}

/** Ignores files that are dropped outside a drop zone. The window would open them otherwise. */
export function ignoreStrayDrops(): () => void {
  const guards = [
    // The browser only sends `drop` if the event before it was cancelled. On a quick drop, that event is `dragenter`,
    // not `dragover`.
    ['dragenter', cancelEvent],
    ['dragleave', cancelOutsideDropZone],
    ['dragover', cancelEvent],
    ['drop', cancelOutsideDropZone],
  ] as const
  for (const [name, guard] of guards) document.addEventListener(name, guard)
  return () => {
    for (const [name, guard] of guards) document.removeEventListener(name, guard)
  }
}
