import { parseJsonObject } from '../../shared/json-in-text'
import { asRecord } from '../../shared/read'
import type { SessionEvent } from '../../shared/session/events'
import { cleanList, normalizeRepoSetup, type RepoSetup } from '../../shared/setup/repo-setup'

const MAX_COMMANDS = 80
const MAX_COMMAND_CHARS = 300

/** What a session ran, each command once, at the place of its latest run. */
export function ranCommands(events: SessionEvent[]): string[] {
  const commands = new Set<string>()
  for (const event of events) {
    const command = commandOf(event)
    if (typeof command !== 'string' || command.trim() === '') continue
    const text = command.trim().slice(0, MAX_COMMAND_CHARS)
    commands.delete(text)
    commands.add(text)
  }
  return [...commands].slice(-MAX_COMMANDS)
}

function commandOf(event: SessionEvent): unknown {
  if (event.kind === 'shell_started') return event.command
  return event.kind === 'tool_use' && event.name === 'Bash' ? asRecord(event.input).command : null
}

/** The answer of the AI, or null when it holds no setup. */
export function readRepoSetupDraft(text: string): { setup: RepoSetup; notes: string[] } | null {
  return parseJsonObject(text, value => {
    const answer = asRecord(value)
    // Any other object would read as an empty setup, and empty the form.
    if (!Array.isArray(answer.files) && !Array.isArray(answer.commands)) return null
    return { setup: normalizeRepoSetup(answer), notes: cleanList(answer.notes) }
  })
}
