import { type DiffFile, parseDiff } from '../git/diff'

/** Both names of a moved file. */
export function namesOf(files: DiffFile[]): string[] {
  const names = files.flatMap(({ path, oldPath }) => (oldPath === null ? path : [oldPath, path]))
  return [...new Set(names)]
}

/** The files of a diff that `wanted` takes, as git wrote them. */
export function diffPart(diff: string, wanted: (path: string) => boolean): string {
  return diff
    .split(/(?<=\n)(?=diff --(?:git|cc) )/)
    .filter(section => namesOf(parseDiff(section)).some(wanted))
    .join('')
}
