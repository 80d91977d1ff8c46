import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * What can't have changed since it was asked: whoever waits for a pull request asks for it again and
 * again, and to start a `git` takes longer than all the rest.
 * @type {Map<string, string>}
 */
const known = new Map()

/** @param {unknown[]} key @param {() => string | null} ask */
function remembered(key, ask) {
  const name = JSON.stringify(key)
  const answer = known.get(name) ?? ask()
  // A failure may be over the next time.
  if (answer !== null) known.set(name, answer)
  return answer
}

/** @param {string[]} args @param {string} [folder] @returns {string | null} */
export function git(args, folder = '.') {
  return isFixed(args) ? remembered([folder, args], () => run(args, folder)) : run(args, folder)
}

const IDS = /^[\da-f]{40}(\.{2,3}[\da-f]{40})?$/

/** Commits that are named by their ids stay as they are. @param {string[]} args */
function isFixed([command = '', ...rest]) {
  if (!['diff', 'log', 'merge-tree', 'rev-list'].includes(command)) return false
  const files = rest.indexOf('--')
  const words = files < 0 ? rest : rest.slice(0, files)
  return words.every(word => word.startsWith('-') || IDS.test(word))
}

function run(args, folder) {
  try {
    const output = execFileSync('git', ['-C', folder, ...args], {
      encoding: 'utf8',
      maxBuffer: 1 << 26,
      stdio: ['ignore', 'pipe', 'ignore'],
      env: {
        ...process.env,
        GIT_AUTHOR_NAME: 'GitHub',
        GIT_AUTHOR_EMAIL: 'noreply@github.com',
        GIT_COMMITTER_NAME: 'GitHub',
        GIT_COMMITTER_EMAIL: 'noreply@github.com',
      },
    })
    return output.trimEnd()
  } catch {
    return null
  }
}

/** The commit that a ref of a bare repository is at. @param {string} folder @param {string} ref */
export function commitAt(folder, ref) {
  const id = textOf(join(folder, ref)).trim()
  // It may also be packed, or not there.
  return IDS.test(id) ? id : git(['rev-parse', '--verify', '-q', ref], folder)
}

/** The lines of `git config` on the remotes of the working folder. */
export function remoteSettings() {
  const file = settingsFile(process.cwd())
  const found = file && statSync(file)
  const ask = () => git(['config', '--get-regexp', '^remote\\..*\\.(url|gh-resolved)$'])
  return found ? remembered([file, found.ino, found.size, found.mtimeMs], ask) : ask()
}

/** Where a clone keeps its settings, for all its worktrees. @param {string} folder */
function settingsFile(folder) {
  const own = join(folder, '.git')
  if (!existsSync(own)) return folder === '/' ? '' : settingsFile(dirname(folder))
  const [, main] = /^gitdir: (.*)\/worktrees\/[^/]+\s*$/.exec(textOf(own)) ?? []
  const file = join(main ?? own, 'config')
  return existsSync(file) ? file : ''
}

function textOf(file) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
