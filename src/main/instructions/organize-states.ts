import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { t } from '../../shared/i18n'
import { asRecord, isOneOf } from '../../shared/read'
import { messageOf } from '../../shared/result'
import { writeWhole } from '../stores/write-whole'

const STATES = ['pending', 'trying', 'done', 'failed'] as const

/** How far the one tidying of a repository's instructions is. Both last ones are final. */
export type OrganizeState = (typeof STATES)[number]

/** What is remembered of it, by origin key. Unreadable reads as empty: then nothing is rewritten. */
export class OrganizeStates {
  private constructor(
    private readonly file: string,
    private readonly warn: (text: string) => void,
    private readonly states: Map<string, OrganizeState>,
  ) {}

  static async read(file: string, warn: (text: string) => void): Promise<OrganizeStates> {
    const stored = Object.entries(asRecord(await readJson(file)))
    const known = stored.filter((entry): entry is [string, OrganizeState] =>
      isOneOf(STATES, entry[1]),
    )
    return new OrganizeStates(file, warn, new Map(known))
  }

  /** Whether the tidying is still to come, or was cut off. */
  isDue(key: string): boolean {
    const state = this.states.get(key)
    return state === 'pending' || state === 'trying'
  }

  /** Answers whether it was written. The next successful write brings it along otherwise. */
  async save(key: string, state: OrganizeState): Promise<boolean> {
    this.states.set(key, state)
    try {
      await writeJson(this.file, Object.fromEntries(this.states))
      return true
    } catch (error) {
      this.warn(t.instructions.organizeStateFailed(messageOf(error)))
      return false
    }
  }
}

/** Undefined for what is missing or can't be read. */
export async function readJson(file: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(file, 'utf8'))
  } catch {
    return undefined
  }
}

export async function writeJson(file: string, value: unknown): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  await writeWhole(file, `${JSON.stringify(value, null, 2)}\n`)
}
