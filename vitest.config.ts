import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'tools/**/*.test.ts'],
    // Only for what hangs: beside other work, tests of real processes take ten times as long.
    testTimeout: 60_000,
  },
})
