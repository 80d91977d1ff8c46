import { readFile } from 'node:fs/promises'
import { asList, asRecord, parseJson } from '../../shared/read'
import type { SessionRecord } from '../../shared/session/record'
import { transcriptPathOf } from '../accounts/transcript-path'

/** For branches that answer questions. None of these can change a file or run a command. */
export const SUB_TOOLS = 'Read,Grep,Glob,WebSearch,WebFetch'
/** A handoff needs nothing from outside, and looking there would only take longer. */
export const HANDOFF_TOOLS = 'Read,Grep,Glob'

const SEARCH_RESULT = 'tool_search_tool_result'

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
 * The tools of a branch. `claude` refuses to continue a conversation that mentions a tool which the
 * new run lacks, so those that a tool search brought into it are added, and nothing else.
 */
export async function forkTools(base: string, transcript: string | null): Promise<string> {
  if (transcript === null) return base
  const text = await readFile(transcript, 'utf8').catch(() => '')
  const known = new Set(base.split(','))
  return [base, ...referencedTools(text).filter(name => !known.has(name))].join(',')
}

function referencedTools(transcript: string): string[] {
  const names = transcript
    .split('\n')
    .filter(line => line.includes(SEARCH_RESULT))
    .flatMap(line => asList(asRecord(asRecord(parseJson(line)).message).content))
    .map(asRecord)
    .filter(block => block.type === SEARCH_RESULT)
    .flatMap(block => asList(asRecord(block.content).tool_references))
    .map(reference => asRecord(reference).tool_name)
    .filter((name): name is string => typeof name === 'string' && /^\w+$/.test(name))
  return [...new Set(names)]
}
