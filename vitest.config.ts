import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    globalSetup: 'test/temporary-folder.ts',
    include: ['src/**/*.test.{ts,tsx}', 'tools/**/*.test.ts', 'native/**/*.test.ts'],
    // Many tests run real processes, which keep the rest of the cores busy: more at once take as long.
    maxWorkers: '50%',
    // Only for what hangs: beside other work, tests of real processes take ten times as long.
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
