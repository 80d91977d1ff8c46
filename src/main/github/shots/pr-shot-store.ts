import { copyFile, mkdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { imageMime } from '../../../shared/attachments'
import { isGithubRef } from '../../../shared/github/links'
import type { PrShotsView, ShotPairView } from '../../../shared/github/pr-shots'
import { shotPairs } from '../../../shared/github/shot-pairs'
import { type DecodeImage, ShotDiffs } from './shot-diffs'
import { readShotFolder, shotDirOf, shotFilesIn } from './shot-files'

const NOTHING: PrShotsView = { pairs: [], reason: null }

interface Pictures {
  name: string
  before: Picture | null
  after: Picture | null
}

interface Picture {
  mime: string
  bytes: Buffer
}

/**
 * Keeps the pictures of each pull request, which outlives the worktree they were left in. By its
 * number: a member opens one pull request after another from the same branch.
 */
export class PrShotStore {
  readonly diffs: ShotDiffs
  private last: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly stateDir: string,
    decode: DecodeImage,
  ) {
    this.diffs = new ShotDiffs(decode)
  }

  /** Copies what is in the worktree now. It never rejects. */
  async keep(key: string, pr: number, worktreePath: string): Promise<void> {
    const folder = this.dirOf(key, pr)
    if (folder === null) return
    await this.serial(() => copyShots(worktreePath, folder)).catch(error => {
      console.warn(`Could not keep the screenshots of ${key}#${pr}`, error)
    })
  }

  /** With a worktree, its pictures are copied first: they may have been taken again. */
  async view(key: string, pr: number, worktreePath: string | null): Promise<PrShotsView> {
    if (worktreePath !== null) await this.keep(key, pr, worktreePath)
    const folder = this.dirOf(key, pr)
    if (folder === null) return NOTHING
    const { pictures, reason } = await this.serial(() => readPictures(folder))
    const pairs: ShotPairView[] = []
    for (const { name, before, after } of pictures) {
      const diff = before && after && (await this.diffs.of(before.bytes, after.bytes))
      pairs.push({ name, before: dataUrl(before), after: dataUrl(after), diff })
    }
    return { pairs, reason }
  }

  /** Null for what names no pull request. */
  private dirOf(key: string, pr: number): string | null {
    const [owner = '', repo = '', ...more] = key.toLowerCase().split('/')
    if (more.length > 0 || !isGithubRef({ owner, repo, number: pr })) return null
    return join(this.stateDir, 'pr-shots', owner, repo, String(pr))
  }

  /** Nobody reads a folder while it is exchanged. */
  private serial<T>(work: () => Promise<T>): Promise<T> {
    const run = this.last.then(work)
    this.last = run.catch(() => {})
    return run
  }
}

async function copyShots(worktreePath: string, folder: string): Promise<void> {
  const from = shotDirOf(worktreePath)
  const files = await shotFilesIn(from, worktreePath).catch(error => {
    // Most sessions leave none.
    if (error.code === 'ENOENT') return []
    throw error
  })
  if (files.length === 0) return
  await settle(folder)
  const pairs = shotPairs(files)
  const isWhole = pairs.length > 0 && pairs.every(({ after }) => after !== null)
  // The next pictures are being taken, or will never be.
  if (!isWhole && (await readShotFolder(folder)).pairs.length > 0) return

  const { fresh, former } = besides(folder)
  try {
    await mkdir(fresh, { recursive: true })
    for (const file of files) await copyFile(join(from, file), join(fresh, file))
    const hadSome = await exists(folder)
    if (hadSome) await rename(folder, former)
    await rename(fresh, folder)
  } finally {
    await settle(folder)
  }
}

function besides(folder: string) {
  return { fresh: `${folder}.tmp`, former: `${folder}.old` }
}

/** Brings back what stepped aside for a copy that came to nothing, and clears the rest away. */
async function settle(folder: string): Promise<void> {
  const { fresh, former } = besides(folder)
  if (!(await exists(folder)) && (await exists(former))) await rename(former, folder)
  await rm(former, { recursive: true, force: true })
  await rm(fresh, { recursive: true, force: true })
}

async function exists(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null)) !== null
}

async function readPictures(
  folder: string,
): Promise<{ pictures: Pictures[]; reason: string | null }> {
  await settle(folder).catch(error => console.warn(`Could not tidy ${folder}`, error))
  const { pairs, reason } = await readShotFolder(folder)
  const pictures: Pictures[] = []
  for (const { name, before, after } of pairs) {
    const pair = {
      name,
      before: await readPicture(folder, before),
      after: await readPicture(folder, after),
    }
    if (pair.before || pair.after) pictures.push(pair)
  }
  return { pictures, reason }
}

async function readPicture(folder: string, file: string | null): Promise<Picture | null> {
  const mime = file && imageMime(file)
  if (!file || !mime) return null
  const bytes = await readFile(join(folder, file)).catch(() => null)
  return bytes && { mime, bytes }
}

function dataUrl(picture: Picture | null): string | null {
  return picture && `data:${picture.mime};base64,${picture.bytes.toString('base64')}`
}
