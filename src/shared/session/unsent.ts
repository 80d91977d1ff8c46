import { foldAttachments } from '../attachments'
import { asList, asName, asRecord, asText } from '../read'
import { type ComposerCommand, composeMessage } from './slash-commands'

/** What stands in the field of a question, on its card. */
export interface WrittenAnswer {
  requestId: string
  question: string
  text: string
}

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
  /** For questions that have no answer yet. It is no part of the message, either. */
  written: WrittenAnswer[]
  /** It is to be held, and not sent. */
  hold?: true
}

type Message = Omit<Unsent, 'handoff' | 'written'>

/** The parts become one text only when they are sent. */
export function unsentMessage({ text, chips, shell, paths }: Message): string {
  return shell ? text.trim() : foldAttachments(composeMessage(chips, text), paths)
}

/** Null when there is nothing to keep. */
export function readUnsent(value: unknown): Unsent | null {
  const { text, chips, shell, paths, handoff, written, hold } = asRecord(value)
  const unsent = {
    text: asText(text),
    chips: asList(chips).flatMap(readCommand),
    shell: shell === true,
    paths: asList(paths).flatMap(path => asName(path) ?? []),
    handoff: asText(handoff),
    written: asList(written).map(answer => {
      const { requestId, question, text } = asRecord(answer)
      return { requestId: asText(requestId), question: asText(question), text: asText(text) }
    }),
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
