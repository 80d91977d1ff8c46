export type DiffLine = {
  kind: 'added' | 'removed' | 'context'
  text: string
  /** Null where the line doesn't stand on that side. */
  oldLine: number | null
  newLine: number | null
}

export type DiffHunk = { header: string; lines: DiffLine[] }

export type DiffFile = {
  path: string
  /** Only of a renamed file. */
  oldPath: string | null
  status: 'modified' | 'renamed' | 'added' | 'deleted'
  added: number
  removed: number
  binary: boolean
  /** In bytes, of a new file whose content is left out for it. */
  size: number | null
  hunks: DiffHunk[]
}

const FILE = 'diff --git '
/** How a merge begins that somebody changed by hand: a conflict that was solved. */
const MERGED_FILE = 'diff --cc '
/** A merge has one more @, and one more mark before each line, for every further parent. */
const HUNK = /^@(@+) -(\d+)(?:,\d+)?(?: -\d+(?:,\d+)?)* \+(\d+)(?:,\d+)? @@/
const BINARY = /^Binary files (.+) and (.+) differ$/

/** Ours, not git's. */
const SIZE = 'file size '

/** What stands in a diff for a new file that is too large to be shown. */
export function largeFileDiff(path: string, size: number): string {
  const quoted = (name: string) => (/["\\\n\t]/.test(name) ? JSON.stringify(name) : name)
  const names = `${quoted(`a/${path}`)} ${quoted(`b/${path}`)}`
  return `diff --git ${names}\nnew file mode 100644\n${SIZE}${size}\n`
}

/** Reads what git writes with the prefixes a/ and b/. Whatever stands before the first file is left out. */
export function parseDiff(text: string): DiffFile[] {
  const files: DiffFile[] = []
  let file: DiffFile | undefined
  let hunk: DiffHunk | undefined
  let oldLine = 0
  let newLine = 0
  let parents = 1
  for (const line of text.split('\n')) {
    const isMerged = line.startsWith(MERGED_FILE)
    if (isMerged || line.startsWith(FILE)) {
      file = {
        path: isMerged
          ? readName(line.slice(MERGED_FILE.length))
          : sharedName(line.slice(FILE.length)),
        oldPath: null,
        status: 'modified',
        added: 0,
        removed: 0,
        binary: false,
        size: null,
        hunks: [],
      }
      files.push(file)
      hunk = undefined
      continue
    }
    if (!file) continue
    const start = HUNK.exec(line)
    if (start) {
      hunk = { header: line, lines: [] }
      file.hunks.push(hunk)
      parents = start[1]?.length ?? 1
      oldLine = Number(start[2])
      newLine = Number(start[3])
    } else if (!hunk) {
      readHeader(file, line)
    } else if (line !== '' && !line.startsWith('\\')) {
      const marks = line.slice(0, parents)
      const kind = marks.includes('+') ? 'added' : marks.includes('-') ? 'removed' : 'context'
      // The old side is that of the first parent, where a line may have stood that others lacked.
      const stood = kind === 'removed' ? marks.startsWith('-') : !marks.startsWith('+')
      const stands = kind !== 'removed'
      hunk.lines.push({
        kind,
        text: line.slice(parents),
        oldLine: stood && kind !== 'added' ? oldLine : null,
        newLine: stands ? newLine : null,
      })
      if (stood) oldLine++
      if (stands) newLine++
      if (kind !== 'context') file[kind]++
    }
  }
  return files
}

/** A line between the start of a file and its first hunk. */
function readHeader(file: DiffFile, line: string): void {
  const after = (start: string) =>
    line.startsWith(start) ? readName(line.slice(start.length)) : null
  const renamedFrom = after('rename from ')
  const renamedTo = after('rename to ')
  const copiedTo = after('copy to ')
  const oldName = after('--- ')
  const newName = after('+++ ')
  if (renamedFrom !== null) {
    file.status = 'renamed'
    file.oldPath = renamedFrom
  } else if (renamedTo !== null) {
    file.path = renamedTo
  } else if (copiedTo !== null) {
    file.path = copiedTo
    file.status = 'added'
  } else if (line.startsWith('new file mode')) {
    file.status = 'added'
  } else if (line.startsWith('deleted file mode')) {
    file.status = 'deleted'
  } else if (line.startsWith(SIZE)) {
    file.size = Number(line.slice(SIZE.length))
  } else if (line.startsWith('Binary files ')) {
    file.binary = true
    const [, before = '', now = ''] = BINARY.exec(line) ?? []
    file.path ||= pathOf(readName(now)) ?? pathOf(readName(before)) ?? ''
  } else if (oldName !== null) {
    const path = pathOf(oldName)
    if (path === null) file.status = 'added'
    else if (file.status !== 'renamed') file.path = path
  } else if (newName !== null) {
    const path = pathOf(newName)
    if (path === null) file.status = 'deleted'
    else file.path = path
  }
}

/**
 * The name that a file's first line gives twice. An empty file and a change of mode have no other;
 * a renamed file gives two names here, and says them again in lines of their own.
 */
function sharedName(names: string): string {
  const half = (names.length - 1) / 2
  const before = pathOf(readName(names.slice(0, half)))
  const now = pathOf(readName(names.slice(half + 1)))
  return before !== null && before === now ? before : ''
}

function pathOf(name: string): string | null {
  return name === '/dev/null' ? null : name.replace(/^[ab]\//, '')
}

/** Git ends a name that holds blanks with a tab, and quotes one that holds stranger characters. */
function readName(text: string): string {
  const name = text.endsWith('\t') ? text.slice(0, -1) : text
  return name.startsWith('"') && name.endsWith('"') ? unquoted(name.slice(1, -1)) : name
}

const ESCAPED: Record<string, number> = { a: 7, b: 8, t: 9, n: 10, v: 11, f: 12, r: 13 }

/** Escapes stand for bytes: several of them may make one character. */
function unquoted(name: string): string {
  const encoder = new TextEncoder()
  const bytes: number[] = []
  for (const [part, octal, letter] of name.matchAll(/\\([0-7]{3})|\\(.)|[^\\]+/g)) {
    if (octal !== undefined) bytes.push(Number.parseInt(octal, 8))
    else if (letter !== undefined) bytes.push(ESCAPED[letter] ?? letter.charCodeAt(0))
    else bytes.push(...encoder.encode(part))
  }
  return new TextDecoder().decode(new Uint8Array(bytes))
}
