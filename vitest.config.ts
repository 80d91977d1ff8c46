import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { configDefaults, defineConfig } from 'vitest/config'

// Only for what hangs: beside other work, tests of real processes take ten times as long.
const patience = { testTimeout: 60_000, hookTimeout: 60_000 }

/**
 * Words of test files that need a process of their own, as most of those do that start others. In the
 * rest, `test/shared-process.ts` fails who needs one.
 */
const ALONE =
  /child_process|process\.kill|test-repo|test-world|stand-?ins|#!|test-run|test-road|TimerCount|process of its own/i
const together = ['src/main', 'tools', 'native']
  .flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(name => join(folder, name)),
  )
  .filter(path => path.endsWith('.test.ts') && !ALONE.test(readFileSync(path, 'utf8')))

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
          exclude: [...configDefaults.exclude, ...together],
        },
      },
      {
        test: {
          ...patience,
          name: 'main',
          include: together,
          // To start a process for each file takes longer than most of these files do.
          isolate: false,
          setupFiles: ['test/fresh-start.ts', 'test/shared-process.ts'],
        },
      },
      {
        test: {
          ...patience,
          name: 'window',
          include: ['src/{renderer,shared}/**/*.test.{ts,tsx}'],
          isolate: false,
          setupFiles: 'test/fresh-start.ts',
        },
      },
    ],
  },
})
