const CHANNEL = 'dictation-changed'

/** Tells every window, this one too, that what dictation needs has changed: its provider, a key or a model. */
export function announceDictationChange(): void {
  const channel = new BroadcastChannel(CHANNEL)
  channel.postMessage(null)
  channel.close()
}

export function onDictationChange(listener: () => void): () => void {
  const channel = new BroadcastChannel(CHANNEL)
  channel.onmessage = () => listener()
  return () => channel.close()
}
