import { readFileSync } from 'node:fs'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { pageChunks } from './scripts/page-chunks.mjs'

/** Browsers read a catalog of texts much faster as JSON than as code. */
const catalogsAsJson: Plugin = {
  name: 'catalogs-as-json',
  enforce: 'pre',
  load: {
    filter: { id: /src[\\/]i18n[\\/]compiled[\\/][\w-]+\.json$/ },
    handler: (id) => ({
      code: `export default JSON.parse(${JSON.stringify(JSON.stringify(JSON.parse(readFileSync(id, 'utf8'))))})`,
      moduleType: 'js',
    }),
  },
}

/** The pages. One HTML file serves every window; what it shows is chosen by the address's hash. */
export default defineConfig({
  root: 'src/renderer',
  base: './',
  plugins: [catalogsAsJson, react(), tailwindcss()],
  build: {
    // A window that was opened before this build still loads its own scripts: they go after a day.
    emptyOutDir: false,
    target: 'chrome120',
    chunkSizeWarningLimit: 1500,
    rollupOptions: { output: { codeSplitting: { groups: pageChunks() } } },
  },
  server: { host: '127.0.0.1' },
})
