/** File names as they are, not as escaped bytes. */
const PLAIN_NAMES = ['-c', 'core.quotePath=false']

/** A diff reads the same whatever the person's own configuration says. */
export const DIFF_CONFIG = [
  ...PLAIN_NAMES,
  ...['-c', 'diff.noprefix=false'],
  ...['-c', 'diff.mnemonicPrefix=false'],
  ...['-c', 'diff.srcPrefix=a/'],
  ...['-c', 'diff.dstPrefix=b/'],
  // Without its blank an empty line is none of the file's, and all numbers behind it are wrong.
  ...['-c', 'diff.suppressBlankEmpty=false'],
  // The other forms have no header at all.
  ...['-c', 'diff.submodule=short'],
]
export const DIFF_FLAGS = ['--no-color', '--no-ext-diff']
