export { startIsolatedWorld } from './isolated-world'
export { startPageWorld } from './page-world'
