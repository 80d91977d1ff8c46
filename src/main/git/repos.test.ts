import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { eventually } from '../../../test/wait'
import { setLocale, t } from '../../shared/i18n'
import type { RepoList } from '../../shared/repos'
import { listRepos } from './repos'

let home: string
const clone = (path: string) => mkdirSync(join(home, path, '.git'), { recursive: true })
const found = async (limits = {}) => {
  const { entries, notice } = await listRepos(home, limits)
  return { paths: entries.map(({ path }) => path.slice(home.length + 1)), notice }
}

beforeEach(() => {
  setLocale('en')
  home = mkdtempSync(join(tmpdir(), 'vantrel-home-'))
})
afterEach(() => rmSync(home, { recursive: true }))

test('main clones are found where people keep them, and nothing else', async () => {
  for (const path of ['src/host/owner/repo', '1/2/3/4/5', 'b/x/app', 'a/x/app', 'Documents/doc']) {
    clone(path)
  }
  const hidden = ['1/2/3/4/6/6', 'a/x/app/inner', '.cache/x', 'a/node_modules/x', 'Library/x', '.']
  for (const path of hidden) clone(path)
  mkdirSync(join(home, 'linked/below/.git'), { recursive: true })
  writeFileSync(join(home, 'linked/.git'), 'gitdir: elsewhere')
  symlinkSync(join(home, 'src'), join(home, 'alias'))
  const { paths, notice } = await found()
  expect(notice).toBeNull()
  expect(paths.toSorted()).toEqual(
    ['1/2/3/4/5', 'Documents/doc', 'a/x/app', 'b/x/app', 'src/host/owner/repo'].toSorted(),
  )
  const labels = (await listRepos(home)).entries.map(({ label }) => label)
  expect(labels).toEqual(['4/5', 'Documents/doc', 'owner/repo', 'x/app', 'x/app'])
})

test('a scan that is cut short says so and answers what it has', async () => {
  for (const path of ['a', 'b', 'c', 'd']) clone(path)
  const cut = { notice: expect.stringContaining('Stopped scanning partway') }
  expect(await found({ dirs: 3 })).toMatchObject(cut)
  expect((await found({ dirs: 3 })).paths).toHaveLength(2)
  expect(await found({ ms: -1 })).toMatchObject({ ...cut, paths: [expect.any(String)] })
  expect(await found({ emptyMs: -1 })).toMatchObject({ ...cut, paths: [] })
})

test('a folder that macOS asks about is looked through once the person has answered', async () => {
  for (const path of ['Desktop/a', 'Downloads/b', 'net/c', 'work/d']) clone(path)
  const open = new Set<string>()
  const letGo: (() => void)[] = []
  const pushed: RepoList[] = []
  const read = (dir: string) => {
    const hangs = /(Desktop|Documents|Downloads|net)$/.test(dir)
    const ready = new Promise<void>(resolve => {
      if (hangs && !open.has(dir)) letGo.push(() => resolve(void open.add(dir)))
      else resolve()
    })
    return ready.then(() => readdir(dir, { withFileTypes: true }))
  }
  mkdirSync(join(home, 'Documents'))
  const news = { opened: (list: RepoList) => void pushed.push(list) }
  const search = () => listRepos(home, { dirMs: 250 }, read, news)
  const [list, same] = await Promise.all([search(), search()])
  expect(list).toEqual({
    entries: [{ label: 'work/d', path: join(home, 'work/d') }],
    notice: t.session.reposAsked('Documents'),
  })
  expect(same).toBe(list)
  expect(await search()).toEqual(list)
  // Of four threads two are left for all other files.
  expect(letGo).toHaveLength(2)

  for (const asked of ['Desktop', 'Downloads', null]) {
    letGo.pop()!()
    const notice = asked && t.session.reposAsked(asked)
    await eventually(async () => expect(pushed.at(-1)).toMatchObject({ notice }))
  }
  expect(pushed.at(-1)!.entries.map(({ label }) => label)).toEqual(
    expect.arrayContaining(['Desktop/a', 'Downloads/b', 'work/d']),
  )
  letGo.pop()!()
  await eventually(async () => expect((await search()).entries).toHaveLength(4))
})

test('a slow folder hides nothing that lies behind it', async () => {
  for (const path of ['a/one', 'slow/two', 'work/three']) clone(path)
  let takes = 100
  const read = async (dir: string) => {
    if (dir.endsWith('slow')) await pause(takes)
    return readdir(dir, { withFileTypes: true })
  }
  const labels = async () => {
    const { entries, notice } = await listRepos(home, { dirMs: 50, ms: 400 }, read)
    return [...entries.map(({ label }) => label), notice]
  }
  expect(await labels()).toEqual(['a/one', 'work/three', null])
  await eventually(async () =>
    expect(await labels()).toEqual(['a/one', 'slow/two', 'work/three', null]),
  )
  takes = 1000
  expect(await labels()).toEqual(['a/one', 'work/three', t.session.reposTruncated])
  // It keeps a thread until then.
  await pause(takes)
})

test.each(['Documents', 'code'])(
  'a folder on a slow disk is looked through once more, and not for ever: %s',
  async folder => {
    clone(`${folder}/a`)
    let reads = 0
    const read = async (dir: string) => {
      if (dir.endsWith(folder)) {
        reads += 1
        await pause(800)
      }
      return readdir(dir, { withFileTypes: true })
    }
    const pushed: RepoList[] = []
    // Far above what any other folder takes, also on a busy machine.
    await listRepos(home, { dirMs: 400 }, read, { opened: list => void pushed.push(list) })
    await eventually(() => expect(pushed).not.toEqual([]))
    await pause(1000)
    expect(reads).toBe(2)
    expect(pushed).toMatchObject([{ entries: [{ label: `${folder}/a` }], notice: null }])
  },
)
