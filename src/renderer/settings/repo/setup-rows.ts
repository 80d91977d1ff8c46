/** One line of a list that is being edited. Its text stands as it was typed. */
export interface RepoSetupRow {
  id: number
  text: string
}

let lastId = 0

/** Never the same twice: the focus finds a row by it. */
export function nextId(): number {
  return ++lastId
}

export function toRows(values: string[]): RepoSetupRow[] {
  return values.map(text => ({ id: nextId(), text }))
}

export function fromRows(rows: RepoSetupRow[]): string[] {
  return rows.map(({ text }) => text.trim()).filter(text => text !== '')
}
