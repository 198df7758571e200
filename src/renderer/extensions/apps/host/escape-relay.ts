/** An app can send this by itself as well, and so it must do no more than end that app's fullscreen. */
export const ESCAPE_PRESSED = 'vesk/notifications/escape-pressed'

/** The key is the app's own while it closes a dialog or ends a composition, and when the app says that it took it. */
const RELAY = `<!doctype html><script>
document.currentScript.remove()
addEventListener('keydown', (event) => {
  if (event.key !== 'Escape' || event.isComposing || document.querySelector(':modal, :popover-open')) return
  setTimeout(() => event.defaultPrevented || parent.postMessage({ jsonrpc: '2.0', method: '${ESCAPE_PRESSED}' }, '*'))
}, true)
</script>`

/** A frame keeps its keys to itself, so its page has to tell of Escape. This comes first, before a policy of the app's own. */
export const withEscapeRelay = (html: string) => RELAY + html
