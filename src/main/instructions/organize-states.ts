import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { asRecord, isOneOf } from '../../shared/read'
import { writeWhole } from '../stores/write-whole'

const STATES = ['pending', 'trying', 'done', 'failed'] as const

/** How far the one tidying of a repository's instructions is. Both last ones are final. */
export type OrganizeState = (typeof STATES)[number]
export type OrganizeStates = Map<string, OrganizeState>

/** Unreadable reads as empty: then nothing is rewritten. */
export async function readOrganizeStates(file: string): Promise<OrganizeStates> {
  const stored = await readJson(file)
  return new Map(
    Object.entries(asRecord(stored)).filter((entry): entry is [string, OrganizeState] =>
      isOneOf(STATES, entry[1]),
    ),
  )
}

export async function writeOrganizeStates(file: string, states: OrganizeStates): Promise<void> {
  await writeJson(file, Object.fromEntries(states))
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
