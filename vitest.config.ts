import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'stand-ins/**/*.test.ts', 'bundled-mcps/**/*.test.ts', 'scripts/**/*.test.mjs'],
    environment: 'node',
    pool: 'threads',
    // A shared machine can be ten times slower than a free one; a test that hangs still ends.
    testTimeout: 240_000,
    hookTimeout: 240_000,
    // There, nothing polled takes a third of this. A longer limit waits until what should be stopped ends by itself.
    expect: { poll: { timeout: 20_000 } },
    // Modules that use the frame can then be loaded without its program being fetched.
    env: { TZ: 'UTC', ELECTRON_OVERRIDE_DIST_PATH: '.' },
  },
})
