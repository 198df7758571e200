/*
 * The value of a request header is a secret. The engine holds it under a key, the header reads `${KEY}`, and the
 * extension names the key in its `env_keys`.
 */

const PLACEHOLDER = /\$\{([^{}]+)\}/g

/** The header Authorization of a server named github has the key GITHUB_AUTHORIZATION. */
export const headerSecretKey = (serverName: string, headerName: string) =>
  `${serverName}_${headerName}`.replace(/\W/g, '_').toUpperCase()

export const placeholderFor = (key: string) => `\${${key}}`

/** The keys that a header's value asks for. */
export const placeholderKeys = (value: string): string[] => Array.from(value.matchAll(PLACEHOLDER), ([, key]) => key!)

/**
 * Takes the values out of a server's headers: `secrets` is what has to be stored, by key and in the headers' order.
 * An empty value stays, and so does one that asks for a key already.
 */
export function headersAsSecrets(
  serverName: string,
  headers: Record<string, string>,
  isSecret: (headerName: string) => boolean = () => true,
  asksForKey = (value: string) => placeholderKeys(value).length > 0,
): { headers: Record<string, string>; secrets: Record<string, string> } {
  const secrets: Record<string, string> = {}
  const written = Object.entries(headers).map(([name, value]) => {
    if (!value || asksForKey(value) || !isSecret(name)) return [name, value]
    const key = headerSecretKey(serverName, name)
    secrets[key] = value
    return [name, placeholderFor(key)]
  })
  return { headers: Object.fromEntries(written), secrets }
}

/** A header's value as it is sent. A key that `secrets` lacks stays as it is written. */
export const filledHeader = (value: string, secrets: Record<string, string>) =>
  value.replace(PLACEHOLDER, (written, key: string) => (Object.hasOwn(secrets, key) ? secrets[key]! : written))
