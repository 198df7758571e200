import { session } from 'electron'
import { mainLog } from '../log/main-log.ts'

/** The main process's own requests go through the proxy that the environment names. */
export async function configureProxy(env = process.env): Promise<void> {
  const proxyRules = env.HTTPS_PROXY || env.https_proxy || env.HTTP_PROXY || env.http_proxy
  if (!proxyRules) return
  mainLog.info('[Main] Configuring proxy')
  await session.defaultSession.setProxy({ proxyRules, proxyBypassRules: env.NO_PROXY || env.no_proxy || '' })
  mainLog.info('[Main] Proxy configured successfully')
}
