import { afterEach, beforeEach, expect, test } from 'vitest'
import { makeTestRepo, type TestRepo, write } from './test-repo'
import { WorktreeManager } from './worktree-manager'

let it: TestRepo
beforeEach(() => {
  it = makeTestRepo()
})
afterEach(() => it.dispose())

test('of the ignored files, those are named that nothing brings back', async () => {
  const manager = new WorktreeManager(it.root)
  const { path } = await manager.create(it.repo, 'one')
  const ignored = ['.env', '.key', '*.db', 'certs/', 'node_modules/', 'cache/']
  write(it.repo, { '.git/info/exclude': ignored.join('\n') })
  const copied = { '.env': 'A=1', '.key': 'k', 'certs/a.pem': 'a' }
  write(it.repo, copied)
  write(path, { ...copied, '.vantrel/.gitignore': '*', 'web/node_modules/a/index.js': '' })
  write(path, { 'cache/CACHEDIR.TAG': '', 'new.txt': '' })
  const own = () => manager.ignoredFiles(it.repo, path, ['./.env', '.key', 'certs/a.pem'])
  expect(await own()).toEqual([])

  write(path, { '.env': 'A=1\nB=2', 'certs/b.pem': 'b', 'data/dev.db': 'rows' })
  expect(await own()).toEqual(['.env', 'data/dev.db', 'certs/'])
  expect(await manager.ignoredFiles(it.repo, `${path}-gone`, [])).toBeNull()
})
