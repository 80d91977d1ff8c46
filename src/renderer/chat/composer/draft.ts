import { argChoices, interceptedCommand } from '../../../shared/session/command-args'
import { shellEntry } from '../../../shared/session/shell-blocks'
import {
  type ComposerCommand,
  commandOf,
  composeMessage,
  lineAt,
  matchSlashCommands,
  pickChip,
  removeLine,
} from '../../../shared/session/slash-commands'
import type { Unsent, WrittenAnswer } from '../../../shared/session/unsent'
import type { AttachmentItem } from '../attachments/Attachments'

/** What the user is writing. The parts become one text only when it is sent. */
export interface DraftState {
  text: string
  caret: number
  /** Where the caret has to go as soon as the box can take it. */
  caretTo: number | null
  /** Commands that go first in the message. */
  chips: ComposerCommand[]
  /** The text is a command for the session's shell. */
  shell: boolean
  attached: AttachmentItem[]
  /** What another session is to take over, which isn't written here. */
  handoff: string
  /** In the fields of questions, on their cards. */
  written: WrittenAnswer[]
  /** Whether the user wants it held instead of sent. Null: as the session does. */
  hold: boolean | null
  /** The question that was open when the user began to write this. Other words don't answer it. */
  begunFor: string | null
  /** The highlighted row of the open menu. */
  active: number
  /** The beginning of the line on which the user closed the menus. */
  dismissedAt: number | null
  /** Counts the messages sent: a file that was still being copied belongs to none of the next. */
  epoch: number
  nextId: number
}

type Typing = Pick<InputEvent, 'inputType' | 'data'>

const PASTE = 'insertFromPaste'
const WRITING = ['insertText', 'insertCompositionText', PASTE]

const EMPTY: DraftState = {
  text: '',
  caret: 0,
  caretTo: null,
  chips: [],
  shell: false,
  attached: [],
  handoff: '',
  written: [],
  hold: null,
  begunFor: null,
  active: 0,
  dismissedAt: null,
  epoch: 0,
  nextId: 1,
}

/**
 * What stands in a composer, kept apart from it: a process that ends, or a look at the list, takes
 * the box off the screen and must not take the text along. Typing tells nobody but the box.
 */
export class Draft {
  #state = EMPTY
  #listeners = new Set<() => void>()
  /** The question that is open now, as the user sees it. */
  question: string | null = null
  /** What stood here when that came up. */
  #older: { question: string; text: string } | null = null

  readonly get = (): DraftState => this.#state

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  /** `typing`: what the browser says of it. */
  change(next: (state: DraftState) => DraftState, typing: Typing | null = null): void {
    const before = this.#state
    const state = next(before)
    if (state === before) return
    this.#keepOlder(before)
    const isBack = typing?.inputType.startsWith('history') === true
    const begins =
      !isBlank(state) && (isBack || isBlank(before) || isTypedOver(before, state, typing))
    const isOld = (isBack || typing?.inputType === PASTE) && this.#isOlder(state)
    this.#state = begins ? { ...state, begunFor: isOld ? null : this.question } : state
    for (const listener of [...this.#listeners]) listener()
  }

  #keepOlder({ begunFor, text }: DraftState): void {
    const { question } = this
    if (question === null || begunFor === question) return
    const known = this.#older?.question === question ? this.#older.text : ''
    if (text.length > known.length) this.#older = { question, text }
  }

  /** One ⌘Z may bring back a stretch of it. */
  #isOlder({ text }: DraftState): boolean {
    const older = this.#older?.question === this.question ? this.#older?.text : undefined
    return !!older && (older.includes(text) || text.includes(older))
  }

  /**
   * Adds a text behind what is written, as an instruction. Gives what takes it out again, unless
   * somebody has written on since.
   */
  insert(text: string): () => void {
    // As the box holds it. GitHub ends its lines in two characters.
    const added = text.replaceAll('\r\n', '\n')
    const before = this.#state
    const whole = before.text === '' ? added : `${before.text}\n\n${added}`
    this.changeUnasked(state => ({ ...withText(state, whole), shell: false }))
    return () =>
      this.change(state =>
        state.text === whole ? { ...withText(state, before.text), shell: before.shell } : state,
      )
  }

  /** With words that were written some other time, and so answer no question. */
  changeUnasked(next: (state: DraftState) => DraftState): void {
    const { question } = this
    this.question = null
    this.change(state => ({ ...next(state), begunFor: null }))
    this.question = question
  }
}

/** All that stood there was selected. */
function isTypedOver(
  { chips, attached }: DraftState,
  { text }: DraftState,
  typing: Typing | null,
): boolean {
  const isWritten = typing !== null && WRITING.includes(typing.inputType)
  return isWritten && typing.data === text && chips.length + attached.length === 0
}

export function isBlank({ text, chips, attached }: DraftState): boolean {
  return text.trim() === '' && chips.length === 0 && attached.length === 0
}

/** Whether what stands in the box, or is written there next, belongs to the answer of a question. */
export function answers(
  state: DraftState,
  question: string | null,
  commands: ComposerCommand[],
): boolean {
  if (question === null) return false
  if (isBlank(state)) return true
  const isCommand = commandOf(composeMessage(state.chips, state.text), commands) !== null
  return state.begunFor === question && !state.shell && !isCommand
}

/** The text changes by something else than typing, so the caret has to be told. */
function withText(state: DraftState, text: string, caret = text.length): DraftState {
  return { ...state, text, caret, caretTo: caret, active: 0, dismissedAt: null }
}

export function typed(state: DraftState, text: string, caret: number): DraftState {
  return { ...state, text, caret, active: 0, dismissedAt: null }
}

/** `before`: the text that the change began with. Null when it doesn't open the shell mode. */
export function enteredShell(state: DraftState, before: string, text: string): DraftState | null {
  const command = state.shell ? null : shellEntry(before, text)
  return command === null ? null : { ...withText(state, command), shell: true }
}

export function withFiles(state: DraftState, files: Omit<AttachmentItem, 'id'>[]): DraftState {
  const added = files.map((file, index) => ({ ...file, id: state.nextId + index }))
  return {
    ...state,
    attached: [...state.attached, ...added],
    nextId: state.nextId + added.length,
  }
}

export function withAnswer(state: DraftState, answer: WrittenAnswer): DraftState {
  const { requestId, question, text } = answer
  const others = state.written.filter(
    each => each.requestId !== requestId || each.question !== question,
  )
  return { ...state, written: text === '' ? others : [...others, answer] }
}

/** The parts of it that are kept. */
export function unsentOf(state: DraftState): Unsent {
  const { text, chips, shell, attached, handoff, written, hold } = state
  const paths = attached.map(({ path }) => path)
  return { text, chips, shell, paths, handoff, written, ...(hold && !isBlank(state) && { hold }) }
}

/** What was kept, with whatever was written before it was found behind it. */
export function reopened(state: DraftState, unsent: Unsent): DraftState {
  const { text, chips, shell, paths } = unsent
  const handoff = state.handoff || unsent.handoff
  const written = [...unsent.written, ...state.written]
  const hold = state.hold ?? unsent.hold ?? null
  const files = paths.map(path => ({ path, url: null }))
  const isUntouched = state.text === '' && !state.shell
  const all = { chips: [...chips, ...state.chips], handoff, written, hold }
  const open = { ...withFiles(state, files), ...all }
  if (isUntouched) return { ...open, text, shell, caret: text.length }
  return withText(open, [text, state.text].filter(Boolean).join('\n\n'))
}

export function sent({ epoch, nextId, handoff, written, hold }: DraftState): DraftState {
  return { ...EMPTY, epoch: epoch + 1, nextId, handoff, written, hold }
}

export type Menu = { kind: 'slash'; rows: ComposerCommand[] } | { kind: 'arg'; rows: string[] }

/** The list above the box: commands for a line that begins one, or values for the one command. */
export function openMenu(
  { text, caret, chips, dismissedAt }: DraftState,
  commands: ComposerCommand[],
): Menu | null {
  const line = lineAt(text, caret)
  if (dismissedAt === line.start) return null
  const candidates = matchSlashCommands(line.text, commands)
  if (candidates.length > 0) return { kind: 'slash', rows: candidates }
  // With a blank in it the value is finished, or an instruction has begun.
  if (/\s/.test(text)) return null
  const values = argChoices(argOwner(chips)?.argumentHint ?? '')
  const rows = values.filter(value => value.startsWith(text))
  return rows.length > 0 ? { kind: 'arg', rows } : null
}

/** The command whose argument the text is. Behind several, that is up to `claude`. */
export function argOwner(chips: ComposerCommand[]): ComposerCommand | null {
  const [chip, another] = chips
  return chip && !another && !interceptedCommand(`/${chip.name}`) ? chip : null
}

/** The line that named the command goes; the command stands before the text. */
export function pickedCommand(
  state: DraftState,
  command: ComposerCommand,
): { state: DraftState; notice: string | null } {
  const { chips, taken, notice } = pickChip(state.chips, command)
  if (!taken) return { state: { ...state, active: 0 }, notice }
  const line = lineAt(state.text, state.caret)
  const text = removeLine(state.text, line)
  return { state: { ...withText(state, text, Math.min(line.start, text.length)), chips }, notice }
}

export function pickedValue(state: DraftState, value: string): DraftState {
  // Closed, or a longer value with the same beginning would go on being offered.
  return { ...withText(state, value), dismissedAt: 0 }
}
