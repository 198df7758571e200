/** Holds a lock that every window sees, until the answered function is called or this window ends. */
export function holdSharedLock(name: string): () => void {
  let release = () => {}
  const released = new Promise<void>((resolve) => {
    release = resolve
  })
  navigator.locks
    .request(name, { mode: 'shared' }, () => released)
    .catch((error) => console.warn(`Failed to hold the lock ${name}:`, error))
  return release
}
