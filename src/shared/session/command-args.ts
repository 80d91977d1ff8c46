// What the composer knows of a slash command's argument.

/** The levels that `/effort` takes: `claude` has no request that lists them. */
export const EFFORT_LEVELS = ['low', 'medium', 'high', 'xhigh', 'max', 'ultracode', 'auto'] as const

/** Sent bare these only make `claude` print their usage: the window opens its own panel instead. */
export function interceptedCommand(text: string): 'model' | 'effort' | null {
  const command = text.trim()
  if (command === '/model') return 'model'
  return command === '/effort' ? 'effort' : null
}

/** A value that can be picked as it stands, not a description of one. */
const CLOSED_VALUE = /^[^\s<>[\]()]+$/

/** The values that a command's hint lists for its first argument. */
export function argChoices(hint: string): string[] {
  const parts = splitAtBars(firstSlot(hint.trim()))
  return parts.length < 2 ? [] : parts.filter(part => CLOSED_VALUE.test(part))
}

function depthStep(char: string | undefined): number {
  if (char === '[' || char === '<') return 1
  return char === ']' || char === '>' ? -1 : 0
}

/** The inside of the brackets that open the hint, or the whole hint. */
function firstSlot(hint: string): string {
  if (depthStep(hint[0]) !== 1) return hint
  let depth = 0
  for (let i = 0; i < hint.length; i++) {
    depth += depthStep(hint[i])
    if (depth === 0) return hint.slice(1, i)
  }
  return hint
}

function splitAtBars(slot: string): string[] {
  const parts: string[] = []
  let depth = 0
  let start = 0
  for (let i = 0; i < slot.length; i++) {
    depth += depthStep(slot[i])
    if (slot[i] !== '|' || depth !== 0) continue
    parts.push(slot.slice(start, i).trim())
    start = i + 1
  }
  return [...parts, slot.slice(start).trim()]
}

/** `claude` tells full model names where the choices are their short forms. */
export function isCurrentArg(choice: string, current: string | null | undefined): boolean {
  if (!current) return false
  return choice === current || current.split(/[-[\]]/).includes(choice)
}
