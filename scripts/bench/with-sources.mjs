import { createServer, createServerModuleRunner } from 'vite'
import { root } from '../setup.mjs'

/** Lets a measure load modules of the repository as they are written, by their paths from its root. */
export async function withSources(measure) {
  const server = await createServer({
    configFile: false,
    root,
    logLevel: 'error',
    server: { middlewareMode: true, watch: null, ws: false },
    optimizeDeps: { noDiscovery: true },
  })
  try {
    const runner = createServerModuleRunner(server.environments.ssr, { hmr: false })
    return await measure((path) => runner.import(path))
  } finally {
    await server.close()
  }
}
