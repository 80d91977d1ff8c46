import { type DiffFile, parseDiff } from '../git/diff'

/** A file of a diff, with its text as git wrote it. */
export interface WrittenFile extends DiffFile {
  text: string
}

/** Read once for all who need a part of it: a lock file alone may have a hundred thousand lines. */
export function readDiff(diff: string): WrittenFile[] {
  return diff
    .split(/(?<=\n)(?=diff --(?:git|cc) )/)
    .flatMap(text => parseDiff(text).map(file => ({ ...file, text })))
}

/** Both names of a moved file. */
export function namesOf(files: DiffFile[]): string[] {
  const names = files.flatMap(({ path, oldPath }) => (oldPath === null ? path : [oldPath, path]))
  return [...new Set(names)]
}
