import { defineConfig } from 'vitest/config'

// Only for what hangs: beside other work, tests of real processes take ten times as long.
const patience = {
  testTimeout: 60_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 30_000 } },
}

export default defineConfig({
  test: {
    globalSetup: ['test/temporary-folder.ts', 'test/stand-in-desk.ts'],
    // Many tests run real processes, which keep the rest of the cores busy: more at once take as long.
    maxWorkers: '50%',
    // In both, files share their processes: to start one for each takes longer than most of them do.
    projects: [
      {
        test: {
          ...patience,
          name: 'main',
          include: ['{src/main,tools,native}/**/*.test.ts'],
          isolate: false,
          setupFiles: ['test/fresh-start.ts', 'test/clean-end.ts'],
        },
      },
      {
        test: {
          ...patience,
          name: 'window',
          include: ['src/{renderer,shared}/**/*.test.{ts,tsx}'],
          isolate: false,
          // What they share outlives each of them: the browser.
          setupFiles: 'test/fresh-start.ts',
        },
      },
    ],
  },
})
