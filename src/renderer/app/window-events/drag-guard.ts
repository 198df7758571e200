const inDropZone = ({ target }: Event) =>
  target instanceof Element && target.closest('[data-drop-zone="true"]') !== null

function refuse(event: Event) {
  event.preventDefault()
  event.stopPropagation()
}

const refuseOutside = (event: Event) => {
  if (!inDropZone(event)) refuse(event)
}

/** A file that is let go beside the places for files does nothing; by itself, the window would open it. */
export function guardDrops(): () => void {
  const guards = [
    // A drop that follows it at once is allowed by this alone.
    ['dragenter', refuse],
    ['dragleave', refuseOutside],
    ['dragover', refuse],
    ['drop', refuseOutside],
  ] as const
  for (const [name, guard] of guards) document.addEventListener(name, guard)
  return () => {
    for (const [name, guard] of guards) document.removeEventListener(name, guard)
  }
}
