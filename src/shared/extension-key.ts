/** The key under which the engine's configuration holds an extension. */
export const extensionKeyFromName = (name: string) =>
  name
    .toLowerCase()
    .replace(/\s+/g, '')
    .replace(/[^\w-]/g, '_')
