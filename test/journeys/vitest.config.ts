import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

// Each journey starts its own application with its own folders, so all of them run side by side. What
// takes its time to start is shared by those that run one after the other.
export default defineConfig({
  root: fileURLToPath(new URL('../..', import.meta.url)),
  test: {
    globalSetup: ['test/temporary-folder.ts', 'test/stand-in-desk.ts'],
    include: ['test/journeys/**/*.test.ts'],
    isolate: false,
    // The other tests run beside them.
    maxWorkers: '40%',
    // Only for what hangs: all of them run at once, and some wait for looks half a minute apart.
    testTimeout: 600_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 200_000 } },
  },
})
