import { fchmodSync, fstatSync } from 'node:fs'

/** Output that goes into a file takes the token there. */
function keepOutputPrivate(): void {
  const output = fstatSync(process.stdout.fd)
  if (process.platform === 'win32' || !output.isFile() || !(output.mode & 0o077)) return
  try {
    fchmodSync(process.stdout.fd, output.mode & 0o700)
  } catch {
    console.log('› Other users can read this output, and with it the address below.')
  }
}

/** Prints where the windows can be used. Whoever has the address can run commands as this person. */
export function tellAddress(address: string, why: string): void {
  keepOutputPrivate()
  console.log(`› ${why}. Use it in a browser at ${address}`)
}
