import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    globalSetup: 'test/temporary-folder.ts',
    include: ['src/**/*.test.{ts,tsx}', 'tools/**/*.test.ts', 'native/**/*.test.ts'],
    // Many tests run real processes and measure time: a crowded machine would fail them for nothing.
    maxWorkers: '50%',
    // Only for what hangs: beside other work, tests of real processes take ten times as long.
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
