import { mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { largeFileDiff } from '../../shared/git/diff'
import { DIFF_CONFIG, DIFF_FLAGS } from './diff-form'
import type { GitRun, GitRunner } from './git-runner'

/** Nobody reads more of a new file, and a log that nothing ignores may have gigabytes. */
const LARGE = 1024 * 1024

/**
 * New files as git would show them once added: announced to an index of their own, one diff shows
 * them all. A run for each of them takes seconds for a few hundred.
 */
export async function newFilesDiff(
  run: GitRunner,
  cwd: string,
  files: string[],
): Promise<GitRun[]> {
  // Names that end in "/" are repositories inside the worktree.
  const own = files.filter(file => !file.endsWith('/'))
  const sizes = await Promise.all(
    own.map(file =>
      stat(join(cwd, file)).then(
        found => found.size,
        () => 0,
      ),
    ),
  )
  const shown = own.filter((_, at) => sizes[at]! <= LARGE)
  const large = own
    .map((file, at) => (sizes[at]! > LARGE ? largeFileDiff(file, sizes[at]!) : ''))
    .join('')
  const rest = { stdout: large, stderr: '', code: 0 }
  if (shown.length === 0) return [rest]
  const folder = await mkdtemp(join(tmpdir(), 'vantrel-index-'))
  try {
    return [...(await announcedDiff(run, cwd, shown, folder)), rest]
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

async function announcedDiff(
  run: GitRunner,
  cwd: string,
  files: string[],
  folder: string,
): Promise<GitRun[]> {
  const env = { GIT_INDEX_FILE: join(folder, 'index') }
  await rm(env.GIT_INDEX_FILE, { force: true })
  const list = ['--pathspec-from-file=-', '--pathspec-file-nul']
  const add = await run(['--literal-pathspecs', 'add', '-N', ...list], cwd, {
    env,
    input: files.join('\0'),
  })
  if (add.cut) return [add]
  if (add.code === 0) {
    const diff = await run([...DIFF_CONFIG, 'diff', ...DIFF_FLAGS], cwd, { env })
    if (diff.code === 0 || diff.cut) return [diff]
  }
  // One file that vanished or can't be read fails them all: halve until only that one is left.
  if (files.length === 1) {
    const alone = ['--no-index', '--', '/dev/null', files[0]!]
    return [await run([...DIFF_CONFIG, 'diff', ...DIFF_FLAGS, ...alone], cwd)]
  }
  const half = Math.ceil(files.length / 2)
  return [
    ...(await announcedDiff(run, cwd, files.slice(0, half), folder)),
    ...(await announcedDiff(run, cwd, files.slice(half), folder)),
  ]
}
