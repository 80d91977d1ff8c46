// What a session writes behind `vantrel memo`: its shell has taken the quotes away, and the words
// come joined by blanks.

const NO = '[M#]?\\d+'
const DONE = new RegExp(`^\\s*(${NO}(?:\\s*,\\s*${NO})*)(?:\\s+([^]*))?$`, 'i')
const SHOW = new RegExp(`^\\s*(${NO})\\s*$`, 'i')
const FLAG = /(?:^|\s)--(with|due)(?=\s|$)/g

interface MemoWords {
  text: string
  with: string | null
  due: string | null
}

/** A flag's value goes on to the next flag: names have blanks. */
export function readNewMemo(args: string): MemoWords {
  const flags = [...args.matchAll(FLAG)]
  const words: MemoWords = { text: args.slice(0, flags[0]?.index).trim(), with: null, due: null }
  for (const [index, flag] of flags.entries()) {
    const value = args.slice(flag.index + flag[0].length, flags[index + 1]?.index).trim()
    words[flag[1] as 'with' | 'due'] = value || null
  }
  return words
}

/** Null without a number. */
export function readDone(args: string): { numbers: number[]; note: string | null } | null {
  const [, numbers, note = ''] = DONE.exec(args) ?? []
  if (numbers === undefined) return null
  return { numbers: [...new Set(numbers.split(',').map(numberOf))], note: note.trim() || null }
}

export function readShow(args: string): number | null {
  const number = SHOW.exec(args)?.[1]
  return number === undefined ? null : numberOf(number)
}

function numberOf(token: string): number {
  return Number(token.replace(/\D/g, ''))
}
