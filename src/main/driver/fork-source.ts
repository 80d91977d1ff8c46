import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { asRecord, parseJson } from '../../shared/read'
import type { SessionRecord } from '../../shared/session/record'
import { transcriptPathOf } from '../accounts/transcript-path'
import { writeWhole } from '../stores/write-whole'

/** For branches that answer questions. None of these can change a file or run a command. */
export const SUB_TOOLS = 'Read,Grep,Glob,WebSearch,WebFetch'
/** A handoff needs nothing from outside, and looking there would only take longer. */
export const HANDOFF_TOOLS = 'Read,Grep,Glob'

const EXTENSION = '.jsonl'

/**
 * The conversation that a branch of the session is made from, or null. The folder is the one that
 * the conversation last ran under, so that it is found after its account was removed.
 */
export function transcriptFor(record: SessionRecord, defaultConfigDir: string): string | null {
  const { claudeSessionId, accountDir, worktreePath, repoPath } = record
  if (!claudeSessionId) return null
  return transcriptPathOf(accountDir || defaultConfigDir, worktreePath ?? repoPath, claudeSessionId)
}

/**
 * The id of the conversation to branch from. `claude` refuses to go on in one that names a tool which
 * the branch lacks, as tool searches leave behind: then it is a copy, in which they found nothing.
 */
export async function forkSource(transcript: string): Promise<string> {
  const id = basename(transcript, EXTENSION)
  // Without a file it is for `claude` to say what is wrong.
  const text = await readFile(transcript, 'utf8').catch(() => '')
  const emptied = withoutFoundTools(text)
  if (emptied === text) return id
  const copy = copyIdOf(id)
  const named = emptied.replaceAll(`"sessionId":"${id}"`, `"sessionId":"${copy}"`)
  await writeWhole(join(dirname(transcript), copy + EXTENSION), named)
  return copy
}

/** The transcript with every tool search empty. No line goes: each names the one before it. */
export function withoutFoundTools(transcript: string): string {
  if (!transcript.includes('tool_reference')) return transcript
  return transcript
    .split('\n')
    .map(line => (line.includes('tool_reference') ? emptySearches(line) : line))
    .join('\n')
}

function emptySearches(line: string): string {
  const entry = asRecord(parseJson(line))
  const message = asRecord(entry.message)
  if (!Array.isArray(message.content)) return line
  const content = message.content.map(emptySearch)
  return JSON.stringify({ ...entry, message: { ...message, content } })
}

/** What was found stands in a block of its own kind, or among the results of a common tool. */
function emptySearch(block: unknown): unknown {
  const { type, content } = asRecord(block)
  if (type === 'tool_search_tool_result' && Array.isArray(asRecord(content).tool_references)) {
    return { ...asRecord(block), content: { ...asRecord(content), tool_references: [] } }
  }
  if (type === 'tool_result' && Array.isArray(content)) {
    const others = content.filter(part => asRecord(part).type !== 'tool_reference')
    return { ...asRecord(block), content: others }
  }
  return block
}

/** Always the same one, so that a session never has more than one copy. `claude` takes only UUIDs. */
function copyIdOf(id: string): string {
  const hash = createHash('sha256').update(`branches of ${id}`).digest('hex')
  const parts = [hash.slice(0, 8), hash.slice(8, 12), `4${hash.slice(13, 16)}`]
  return [...parts, `8${hash.slice(17, 20)}`, hash.slice(20, 32)].join('-')
}
