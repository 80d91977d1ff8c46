import { defineConfig } from 'vitest/config'

// Only for what hangs: beside other work, tests of real processes take ten times as long.
const patience = { testTimeout: 60_000, hookTimeout: 60_000 }

export default defineConfig({
  test: {
    globalSetup: ['test/temporary-folder.ts', 'test/stand-in-desk.ts'],
    // Many tests run real processes, which keep the rest of the cores busy: more at once take as long.
    maxWorkers: '50%',
    projects: [
      {
        test: {
          ...patience,
          name: 'processes',
          include: ['src/main/**/*.test.ts', 'tools/**/*.test.ts', 'native/**/*.test.ts'],
        },
      },
      {
        test: {
          ...patience,
          name: 'window',
          include: ['src/{renderer,shared}/**/*.test.{ts,tsx}'],
          // To start a process for each file takes longer than most of these files do.
          isolate: false,
          setupFiles: 'test/fresh-start.ts',
        },
      },
    ],
  },
})
