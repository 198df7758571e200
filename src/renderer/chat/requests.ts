/** Something that distant parts of the window ask of each other, such as opening a tab. */
export interface Requests<T> {
  /** A host answers whether it took the request. Answers the function that ends it. */
  readonly register: (host: (request: T) => boolean) => () => void
  /** Asks all hosts, and answers whether one took it. */
  readonly ask: (request: T) => boolean
}

export function createRequests<T>(): Requests<T> {
  const hosts = new Set<(request: T) => boolean>()
  return {
    register: (host) => {
      const own = (request: T) => host(request)
      hosts.add(own)
      return () => {
        hosts.delete(own)
      }
    },
    ask: (request) => [...hosts].map((host) => host(request)).includes(true),
  }
}
