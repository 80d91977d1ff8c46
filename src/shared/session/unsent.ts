import { foldAttachments } from '../attachments'
import { asList, asName, asRecord, asText } from '../read'
import { type ComposerCommand, composeMessage } from './slash-commands'

/** What the user is writing to a session, as it is kept until it is sent. */
export interface Unsent {
  text: string
  /** Commands that go first in the message. */
  chips: ComposerCommand[]
  /** The text is a command for the session's shell. */
  shell: boolean
  /** Of attached files. */
  paths: string[]
  /** What another session is to take over. It is no part of the message. */
  handoff: string
  /** It is to be held, and not sent. */
  hold?: true
}

/** The parts become one text only when they are sent. */
export function unsentMessage({ text, chips, shell, paths }: Omit<Unsent, 'handoff'>): string {
  return shell ? text.trim() : foldAttachments(composeMessage(chips, text), paths)
}

/** Null when there is nothing to keep. */
export function readUnsent(value: unknown): Unsent | null {
  const { text, chips, shell, paths, handoff, hold } = asRecord(value)
  const unsent = {
    text: asText(text),
    chips: asList(chips).flatMap(readCommand),
    shell: shell === true,
    paths: asList(paths).flatMap(path => asName(path) ?? []),
    handoff: asText(handoff),
  }
  const isEmpty = Object.values(unsent).every(part => !part || (part !== true && part.length === 0))
  return isEmpty ? null : { ...unsent, ...(hold === true && { hold }) }
}

function readCommand(value: unknown): ComposerCommand[] {
  const { name, description, argumentHint, stackable } = asRecord(value)
  const known = asName(name)
  if (known === null) return []
  return [
    {
      name: known,
      description: asText(description),
      argumentHint: asText(argumentHint),
      stackable: stackable === true,
    },
  ]
}
