/** What a tile calls a kind of file: its extension, unless that is no short word. */
export function extLabel(name: string): string {
  const dot = name.lastIndexOf('.')
  const extension = dot > 0 ? name.slice(dot + 1) : ''
  return extension.length >= 1 && extension.length <= 4 ? extension.toUpperCase() : 'FILE'
}
