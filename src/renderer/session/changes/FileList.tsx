import { useContext, useEffect, useMemo } from 'react'
import type { DiffFile } from '../../../shared/git/diff'
import { useProgressive } from '../../progressive/use-progressive'
import { openKey, RowMemory } from '../../row-memory/row-memory'
import { FileBlock } from './FileBlock'

/** Build output that nobody ignores makes thousands of new files. */
const FILES_FIRST = 100

interface FileListProps {
  /** What changed them: a commit's sha, or "local". */
  of: string
  files: DiffFile[]
}

export function FileList({ of, files }: FileListProps) {
  const keys = useMemo(() => keysOf(of, files), [of, files])
  const drawn = useProgressive(files.length, FILES_FIRST)

  // One that is changed anew is news, and closed again.
  const memory = useContext(RowMemory)
  useEffect(() => {
    const listed = new Set(keys.map(openKey))
    for (const known of memory?.keys() ?? []) {
      if (known.startsWith(`${of} `) && known.endsWith(openKey('')) && !listed.has(known)) {
        memory?.delete(known)
      }
    }
  }, [memory, of, keys])

  return files
    .slice(0, drawn)
    .map((file, index) => (
      <FileBlock key={keys[index]} id={keys[index]!} file={file} index={index} />
    ))
}

/**
 * A file stays unfolded when the diff is read again. One that became a link stands there twice, gone
 * and new, under the same path.
 */
function keysOf(of: string, files: DiffFile[]): string[] {
  const seen = new Map<string, number>()
  return files.map(({ path }) => {
    const times = seen.get(path) ?? 0
    seen.set(path, times + 1)
    return `${of} ${times} ${path}`
  })
}
