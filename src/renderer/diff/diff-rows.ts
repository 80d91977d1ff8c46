import type { DiffLine } from '../../shared/git/diff'

/** What stands side by side: nothing where one side has no line for the other's. */
export interface SplitRow {
  left: DiffLine | null
  right: DiffLine | null
}

/** Sets what was removed beside what was added in its place, in the order of the lines. */
export function toSplitRows(lines: DiffLine[]): SplitRow[] {
  const rows: SplitRow[] = []
  let removed: DiffLine[] = []
  let added: DiffLine[] = []
  const flush = () => {
    for (let i = 0; i < Math.max(removed.length, added.length); i++) {
      rows.push({ left: removed[i] ?? null, right: added[i] ?? null })
    }
    removed = []
    added = []
  }
  for (const line of lines) {
    if (line.kind === 'removed') removed.push(line)
    else if (line.kind === 'added') added.push(line)
    else {
      flush()
      rows.push({ left: line, right: line })
    }
  }
  flush()
  return rows
}

/** Any name will do: what the highlighter doesn't know stays plain. */
export function langOf(path: string): string {
  return path.slice(path.lastIndexOf('.') + 1).toLowerCase()
}
