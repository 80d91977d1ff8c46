import { t } from '../i18n'
import type { SlashCommand } from './events'

/** A command as the composer offers it. Several stackable ones may open one instruction. */
export interface ComposerCommand extends SlashCommand {
  stackable: boolean
}

/** Lists made by earlier versions don't say whether a command is stackable. */
type OfferedCommand = SlashCommand & { stackable?: boolean }

/** `claude` tells a command's scope only at the end of its description. */
export function toSlashScope(description: string): {
  text: string
  scope: 'user' | 'project' | null
} {
  // Found from its end: a search from the front takes quadratic time on a long run of blanks.
  const tail = description.endsWith('(user)')
    ? 'user'
    : description.endsWith('(project)')
      ? 'project'
      : null
  if (!tail) return { text: description, scope: null }
  return { text: description.slice(0, -tail.length - 2).trimEnd(), scope: tail }
}

/** These stop the expansion, though they are skills: one runs apart, the other takes a command. */
const STOP_SKILLS: readonly string[] = ['code-review', 'loop']

/**
 * Whether the next command behind this one is still expanded. Behind a built-in command it would
 * silently become an argument. `skills` are the names that the session's process told; without them
 * it is a guess, on the safe side.
 */
export function isStackable(command: SlashCommand, skills?: ReadonlySet<string>): boolean {
  return !STOP_SKILLS.includes(command.name) && isSkill(command, skills)
}

function isSkill({ name, description }: SlashCommand, skills?: ReadonlySet<string>): boolean {
  if (skills && skills.size > 0) return skills.has(name)
  return (
    STOP_SKILLS.includes(name) || name.includes(':') || toSlashScope(description).scope !== null
  )
}

/** The command that a text begins with; a path is none. Without a list any name may be one. */
export function commandOf(text: string, commands: SlashCommand[]): string | null {
  const name = nameIn(text)
  if (name === undefined) return null
  return commands.length === 0 || commands.some(command => command.name === name) ? name : null
}

function nameIn(text: string): string | undefined {
  return /^\/([^\s/]+)(?=\s|$)/.exec(text)?.[1]
}

/**
 * Whether an instruction is known to run no skill but a command of `claude` itself, which takes all
 * that follows for its argument.
 */
export function runsBuiltIn(
  text: string,
  commands: SlashCommand[],
  skills: ReadonlySet<string>,
): boolean {
  const name = nameIn(text)
  if (name === undefined) return false
  if (skills.size > 0) return !skills.has(name)
  // A turn's own list holds names only, which tell nothing.
  const listed = commands.find(command => command.name === name && command.description !== '')
  return listed !== undefined && !isSkill(listed)
}

export function canStack(command: OfferedCommand): boolean {
  return command.stackable ?? isStackable(command)
}

/** As many skills as `claude` expands at the start of one message. */
const MAX_CHIPS = 6

type ChipPick<T> = {
  chips: T[]
  /** Whether the picked command is in the row now. */
  taken: boolean
  /** A text for the user, or null. */
  notice: string | null
}

/** What the row of picked commands becomes, and why. */
export function pickChip<T extends OfferedCommand>(chips: T[], command: T): ChipPick<T> {
  if (chips.some(chip => chip.name === command.name)) return { chips, taken: true, notice: null }
  const solo = canStack(command) ? chips.find(chip => !canStack(chip)) : command
  if (solo) {
    const notice = chips.length > 0 ? t.chat.solo(solo.name) : null
    return { chips: [command], taken: true, notice }
  }
  if (chips.length >= MAX_CHIPS) {
    return { chips, taken: false, notice: t.chat.chipLimit(MAX_CHIPS) }
  }
  return { chips: [...chips, command], taken: true, notice: null }
}

/** A line of the composer's text; `end` is where its line feed stands, or the text's end. */
type TextLine = { start: number; end: number; text: string }

export function lineAt(text: string, caret: number): TextLine {
  const at = Math.min(Math.max(caret, 0), text.length)
  const start = at === 0 ? 0 : text.lastIndexOf('\n', at - 1) + 1
  const next = text.indexOf('\n', at)
  const end = next < 0 ? text.length : next
  return { start, end, text: text.slice(start, end) }
}

/** Takes one neighbouring line feed along, so that no blank line stays. */
export function removeLine(text: string, { start, end }: TextLine): string {
  const after = text.slice(end)
  if (after !== '') return text.slice(0, start) + after.slice(1)
  return text.slice(0, Math.max(start - 1, 0))
}

/** The commands that complete a line; none unless the line is nothing but the start of one. */
export function matchSlashCommands<T extends SlashCommand>(line: string, commands: T[]): T[] {
  if (!/^\/\S*$/.test(line)) return []
  const query = line.slice(1).toLowerCase()
  const begins = (command: T) => command.name.toLowerCase().startsWith(query)
  const holds = (command: T) => command.name.toLowerCase().includes(query)
  return [
    ...commands.filter(begins),
    ...commands.filter(command => holds(command) && !begins(command)),
  ]
}

/** Only the commands that open a message are expanded, so they go first. */
export function composeMessage(skills: SlashCommand[], body: string): string {
  return [...skills.map(skill => `/${skill.name}`), body.trim()].filter(Boolean).join(' ')
}
