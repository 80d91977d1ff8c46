import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { RepoInstructionsBook } from '../src/main/instructions/repo-instructions-book'
import { runCommand } from '../src/main/setup/run-command'
import type { BenchRow } from './row'

const RULES = 100
const STARTS = 30
const RULE = `---\npaths:\n  - "src/api/**"\n---\n${'Answer errors as values; only a bug throws. '.repeat(40)}\n`

const PRINT = 'yes "npm http fetch GET 200 a package of some install" | head -c 100000000'
const STALL_MS = 50

const run = () => runCommand(PRINT, tmpdir(), new AbortController().signal, undefined, () => {})

export const rows: BenchRow[] = [
  {
    name: `${STARTS} starts that copy ${RULES} rules, against reading the rules as often`,
    aim: 3,
    async prepare() {
      const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
      const rules = join(folder, 'instructions/acme/api/rules')
      const worktree = join(folder, 'worktrees/api-12345678/one')
      mkdirSync(rules, { recursive: true })
      mkdirSync(worktree, { recursive: true })
      for (let i = 0; i < RULES; i++) writeFileSync(join(rules, `rule-${i}.md`), RULE)
      const book = new RepoInstructionsBook({
        dir: join(folder, 'instructions'),
        worktreesRoot: join(folder, 'worktrees'),
        originKeyOf: async () => 'acme/api',
        sessions: () => [],
        warn: text => {
          throw new Error(text)
        },
      })
      const files = readdirSync(rules).map(name => join(rules, name))
      return {
        async ours() {
          for (let i = 0; i < STARTS; i++) await book.sync('/api', worktree)
        },
        async bare() {
          for (let i = 0; i < STARTS; i++) {
            await Promise.all(files.map(file => readFile(file, 'utf8')))
          }
        },
        dispose: () => rmSync(folder, { recursive: true }),
      }
    },
  },
  {
    name: 'a setup command that prints 100 MB, against reading and dropping it',
    aim: 1.5,
    prepare: async () => ({
      ours: run,
      bare: () =>
        new Promise(resolve => {
          const child = spawn('/bin/sh', ['-c', PRINT], { stdio: ['ignore', 'pipe', 'ignore'] })
          child.stdout.resume()
          child.on('close', () => resolve(undefined))
        }),
    }),
  },
  {
    name: `the longest stall while a setup command prints 100 MB, against ${STALL_MS} ms`,
    aim: 1,
    prepare: async () => ({
      async ours() {
        const delay = monitorEventLoopDelay({ resolution: 1 })
        delay.enable()
        await run()
        delay.disable()
        return delay.max / 1e6
      },
      bare: async () => STALL_MS,
    }),
  },
]
