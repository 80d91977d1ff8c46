const OPENS = /^\s*(`{3,})[^`]*$/
const CLOSES = /^\s*(`{3,})\s*$/

interface Stretch {
  /** A block between fences, with them. One that is never closed reaches to the end. */
  code: boolean
  lines: string[]
}

/** The text as stretches of prose and of code, in their order. */
export function toStretches(text: string): Stretch[] {
  const stretches: Stretch[] = []
  let fence = 0
  let open: Stretch | null = null
  for (const line of text.split('\n')) {
    const opens = fence === 0 ? (OPENS.exec(line)?.[1]?.length ?? 0) : 0
    if (!open || opens > 0) {
      open = { code: opens > 0, lines: [] }
      stretches.push(open)
    }
    open.lines.push(line)
    if (opens > 0) fence = opens
    else if (fence > 0 && (CLOSES.exec(line)?.[1]?.length ?? 0) >= fence) {
      fence = 0
      open = null
    }
  }
  return stretches
}

/** What stands between the fences; null for a block that is never closed. */
export function codeIn({ lines }: Stretch): string | null {
  const [first = '', ...rest] = lines
  const fence = OPENS.exec(first)?.[1]?.length ?? 0
  const end = CLOSES.exec(rest.pop() ?? '')?.[1]?.length ?? 0
  return fence > 0 && end >= fence ? rest.join('\n') : null
}

/** The lines outside of code: what only an example says counts for nothing. */
export function proseLines(text: string): string[] {
  return toStretches(text).flatMap(({ code, lines }) => (code ? [] : lines))
}

export function isFence(line: string): boolean {
  return OPENS.test(line)
}
