import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { defaultRunner } from '../src/main/git/git-runner'
import { listRepos } from '../src/main/git/repos'
import { commit, git, makeTestRepo, write } from '../src/main/git/test-repo'
import { WorktreeManager } from '../src/main/git/worktree-manager'
import { openTrash } from '../src/main/trash/test-trash'
import { normalizeRecord } from '../src/shared/session/record'
import type { BenchRow } from './row'

const files = (count: number, name: string, text = 'line\n'.repeat(20)) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, index) => [`${name}/${index % 100}/${index}.txt`, text]),
  )

const timed = async (work: () => Promise<unknown>) => {
  const started = performance.now()
  await work()
  return performance.now() - started
}

export const rows: BenchRow[] = [
  {
    name: 'the uncommitted diff of 2000 changed and 2000 new files, against one git diff',
    aim: 1.5,
    async prepare() {
      const { repo, folder, dispose } = makeTestRepo()
      commit(repo, files(2000, 'old'))
      write(repo, files(2000, 'old', 'changed\n'))
      write(repo, files(2000, 'new'))
      const index = join(folder, 'index')
      copyFileSync(join(repo, '.git', 'index'), index)
      const env = { GIT_INDEX_FILE: index }
      await defaultRunner(['add', '-N', '.'], repo, { env })
      const manager = new WorktreeManager(join(folder, 'worktrees'))
      return {
        ours: () => manager.localDiff(repo),
        bare: () => defaultRunner(['diff', 'HEAD'], repo, { env }),
        dispose,
      }
    },
  },
  {
    name: 'a worktree of 20000 files, against git fetch and git worktree add',
    aim: 1.3,
    async prepare() {
      const { repo, folder, root, dispose } = makeTestRepo()
      commit(repo, files(20_000, 'src'))
      git(repo, 'push', '--quiet', 'origin', 'main')
      const manager = new WorktreeManager(root)
      const path = join(folder, 'bare')
      return {
        async ours() {
          const time = await timed(() => manager.create(repo, 'ours'))
          await manager.discard(repo, 'ours', null)
          git(repo, 'branch', '--delete', '--force', 'vantrel/ours')
          return time
        },
        async bare() {
          const time = await timed(async () => {
            await defaultRunner(['fetch', 'origin', '--quiet'], repo)
            const args = ['worktree', 'add', path, '-b', 'bare', 'origin/main', '--quiet']
            await defaultRunner(args, repo)
          })
          git(repo, 'worktree', 'remove', '--force', path)
          git(repo, 'branch', '--delete', '--force', 'bare')
          return time
        },
        dispose,
      }
    },
  },
  {
    name: 'looking for clones in 20000 folders, against reading them',
    aim: 1.3,
    async prepare() {
      const home = mkdtempSync(join(tmpdir(), 'vantrel-home-'))
      for (let index = 0; index < 20_000; index++) {
        const folder = join(home, `${index % 20}`, `${index % 400}`, `${index}`)
        mkdirSync(folder, { recursive: true })
        writeFileSync(join(folder, 'file'), '')
      }
      const walk = async (dir: string): Promise<void> => {
        for (const entry of await readdir(dir, { withFileTypes: true })) {
          if (entry.isDirectory()) await walk(join(dir, entry.name))
        }
      }
      const lifted = { dirs: Number.POSITIVE_INFINITY, ms: 1e9, emptyMs: 1e9 }
      return {
        ours: () => listRepos(home, lifted),
        bare: () => walk(home),
        dispose: () => rmSync(home, { recursive: true }),
      }
    },
  },
  {
    name: 'sweeping 50 expired sessions, against deleting their branches',
    aim: 1.5,
    async prepare() {
      const place = makeTestRepo()
      const { repo, folder } = place
      const app = await openTrash(place)
      app.set.retention = 3
      const names = Array.from({ length: 50 }, (_, index) => `b${index}`)
      const purgeTip = git(repo, 'rev-parse', 'main')
      const cut = () => {
        for (const name of names) write(repo, { [`.git/refs/heads/${name}`]: `${purgeTip}\n` })
      }
      // A deleted branch is told in the log, fifty times a round.
      const { log } = console
      const quietly = async (work: () => Promise<unknown>) => {
        console.log = () => {}
        return timed(work).finally(() => {
          console.log = log
        })
      }
      return {
        async ours() {
          cut()
          for (const name of names) {
            write(folder, { [`sessions/${name}/events.jsonl`]: '' })
            const record = normalizeRecord({ id: name, name, repoPath: repo, state: 'dormant' })
            const entry = { record, heading: name, branch: name, purgeBranch: name, purgeTip }
            await app.book.add(entry, '2020-01-01T00:00:00.000Z')
          }
          const time = await quietly(() => app.book.sweep())
          const left = [join(folder, 'sessions'), join(repo, '.git/refs/heads')].flatMap(place =>
            readdirSync(place),
          )
          if (left.join() !== 'main') throw new Error(`These were not swept: ${left}`)
          return time
        },
        async bare() {
          cut()
          return timed(async () => {
            for (const name of names) {
              await defaultRunner(['rev-parse', '--verify', '--quiet', `refs/heads/${name}`], repo)
              await defaultRunner(['branch', '-D', '--', name], repo)
            }
          })
        },
        dispose: place.dispose,
      }
    },
  },
]
