export { startIsolatedWorld } from './isolated-world.ts'
export { startPageWorld } from './page-world.ts'
