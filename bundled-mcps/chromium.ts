import type { Browser } from 'puppeteer-core'

/** The browser that comes with Vesk, without a window. */
export async function launchChromium(args: string[] = []): Promise<Browser> {
  const executablePath = process.env.QUORVANE_BROWSER_EXECUTABLE || process.env.PUPPETEER_EXECUTABLE_PATH
  if (!executablePath) throw new Error('No browser is named in QUORVANE_BROWSER_EXECUTABLE.')
  const asRoot = process.platform === 'linux' && process.getuid?.() === 0
  // Few chats need it, and each starts the servers.
  const { default: puppeteer } = await import('puppeteer-core')
  return puppeteer.launch({
    executablePath,
    // Otherwise it listens at a port, through which every user of this computer could read the person's files.
    pipe: true,
    timeout: 120_000,
    args: ['--disable-background-networking', ...(asRoot ? ['--no-sandbox'] : []), ...args],
  })
}
