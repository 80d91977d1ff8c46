import { useMemo } from 'react'
import type { DiffFile } from '../../../shared/git/diff'
import { useProgressive } from '../../progressive/use-progressive'
import { FileBlock } from './FileBlock'

/** Build output that nobody ignores makes thousands of new files. */
const FILES_FIRST = 100

export function FileList({ files }: { files: DiffFile[] }) {
  const keys = useMemo(() => keysOf(files), [files])
  const drawn = useProgressive(files.length, FILES_FIRST)
  return files
    .slice(0, drawn)
    .map((file, index) => <FileBlock key={keys[index]} file={file} index={index} />)
}

/**
 * A file stays unfolded when the diff is read again. One that became a link stands there twice, gone
 * and new, under the same path.
 */
function keysOf(files: DiffFile[]): string[] {
  const seen = new Map<string, number>()
  return files.map(({ path }) => {
    const times = seen.get(path) ?? 0
    seen.set(path, times + 1)
    return `${times} ${path}`
  })
}
