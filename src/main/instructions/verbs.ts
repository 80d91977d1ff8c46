import { t } from '../../shared/i18n'
import {
  FORMER_PREMISE,
  isRuleName,
  PREMISE_RULE,
  type RepoRule,
  renderRuleFile,
} from '../../shared/instructions/repo-instructions'
import { asWhole } from '../../shared/read'
import type { InstructionsChange } from '../../shared/session/events'
import { type CommandReply, refuse, say } from '../../shared/team/command-reply'
import { absorbLegacy } from './absorb-legacy'
import { commitOf, diffOf, historyOf, restoreTo } from './instructions-history'
import {
  appendText,
  claudeMdOf,
  ordered,
  readRule,
  readSource,
  readText,
  removeRule,
  setRule,
  writeOrRemove,
} from './source'

// What a session can do with the instructions through the `vantrel` command.

interface Call {
  folder: string
  /** What stands behind the verb. */
  words: string[]
  /** Standard input, trimmed. */
  body: string
}

/** A change that was found possible. */
interface Edit {
  /** What the history says of it. */
  log: string
  apply(log: string): Promise<Done>
}

interface Done {
  reply: string
  /** Null when everything was like that already. */
  change: InstructionsChange | null
}

type Read = (call: Call) => Promise<CommandReply>
/** Decided at its turn: what another session wrote meanwhile counts. */
type Write = (call: Call) => Promise<Edit | CommandReply>

export const READS = new Map<string, Read>([
  ['rule list', listRules],
  ['rule show', showRule],
  ['memory show', showMemory],
  ['instructions history', listHistory],
  ['instructions show', showVersion],
])

export const WRITES = new Map<string, Write>([
  ['rule set', writeRule],
  ['rule rm', dropRule],
  ['rule review', switchReview],
  ['memory add', addMemory],
  ['memory set', setMemory],
  ['memory clear', clearMemory],
  ['instructions restore', restoreVersion],
])

// Rules

async function listRules({ folder }: Call): Promise<CommandReply> {
  const { cmd } = t.instructions
  const rows = ordered((await readSource(folder)).rules).map(({ name, paths, skipReview }) =>
    cmd.listRow(name, paths, skipReview, name === PREMISE_RULE),
  )
  return say(rows.join('\n') || cmd.listEmpty)
}

async function showRule({ folder, words }: Call): Promise<CommandReply> {
  const rule = await namedRule(folder, words)
  return 'ok' in rule ? rule : say(renderRuleFile(rule).trimEnd())
}

async function writeRule({ folder, words, body }: Call): Promise<Edit | CommandReply> {
  const { cmd, log, premiseNoPaths } = t.instructions
  const [name = ''] = words
  const refusal = refusedName(name)
  if (refusal !== null) return refuse(refusal)
  if (body === '') return refuse(cmd.emptyStdin)
  const paths = pathsOf(words)
  const isPremise = name === PREMISE_RULE
  if (isPremise && paths.length > 0) return refuse(premiseNoPaths)

  const replaced = (await readRule(folder, name)) !== null
  return {
    log: replaced ? log.ruleReplaced(name) : log.ruleAdded(name),
    async apply() {
      await setRule(folder, { name, paths, body, skipReview: reviewOf(words) })
      return {
        reply: isPremise ? cmd.premiseSaved : cmd.ruleSaved(name, paths),
        change: { what: 'rule', name, paths, text: body, replaced },
      }
    },
  }
}

async function dropRule({ folder, words }: Call): Promise<Edit | CommandReply> {
  const { cmd, log } = t.instructions
  const rule = await namedRule(folder, words)
  if ('ok' in rule) return rule
  const { name, body } = rule
  return {
    log: log.ruleRemoved(name),
    async apply() {
      await removeRule(folder, name)
      return { reply: cmd.ruleRemoved(name), change: { what: 'rule-removed', name, text: body } }
    },
  }
}

async function switchReview({ folder, words }: Call): Promise<Edit | CommandReply> {
  const { cmd, log, premiseNoReview } = t.instructions
  const rule = await namedRule(folder, words)
  if ('ok' in rule) return rule
  const { name } = rule
  if (name === PREMISE_RULE) return refuse(premiseNoReview)
  const choice = words[1]
  if (choice !== 'on' && choice !== 'off') return refuse(cmd.reviewArg)
  const review = choice === 'on'
  return {
    log: log.ruleReview(name, review),
    async apply() {
      await setRule(folder, { ...rule, skipReview: !review })
      return { reply: cmd.reviewSet(name, review), change: { what: 'rule-review', name, review } }
    },
  }
}

/** The rule that the first word names, or why there is none. */
async function namedRule(folder: string, [name = '']: string[]): Promise<RepoRule | CommandReply> {
  const refusal = refusedName(name)
  if (refusal !== null) return refuse(refusal)
  return (await readRule(folder, name)) ?? refuse(t.instructions.cmd.noRule(name))
}

function refusedName(name: string): string | null {
  const { badName, cmd, reservedName } = t.instructions
  if (name === '' || name.startsWith('--')) return cmd.noName
  if (name === FORMER_PREMISE) return reservedName(name)
  return isRuleName(name) ? null : badName(name)
}

/**
 * `--paths <glob>` and `--paths=<glob>`, as often as they come. Without quotes the shell makes many
 * words of one glob, so all count up to the next option.
 */
function pathsOf(words: string[]): string[] {
  const globs: string[] = []
  let isPath = false
  for (const word of words) {
    const isOption = word.startsWith('--')
    if (isOption) isPath = /^--paths(?:=|$)/.test(word)
    if (isPath) globs.push(isOption ? word.slice('--paths='.length) : word)
  }
  return globs.filter(glob => glob !== '')
}

/** Whether the AI review is to leave the rule out; undefined leaves that as it is. */
function reviewOf(words: string[]): boolean | undefined {
  const last = words.findLast(word => word === '--review' || word === '--no-review')
  return last === undefined ? undefined : last === '--no-review'
}

// CLAUDE.md

async function showMemory({ folder }: Call): Promise<CommandReply> {
  return say((await readText(claudeMdOf(folder))) || t.instructions.cmd.memoryEmpty)
}

async function addMemory({ folder, body }: Call): Promise<Edit | CommandReply> {
  const { cmd, log } = t.instructions
  if (body === '') return refuse(cmd.emptyStdin)
  return {
    log: log.memoryAdded,
    async apply() {
      await appendText(claudeMdOf(folder), body)
      return { reply: cmd.memoryAdded, change: { what: 'memory', text: body } }
    },
  }
}

async function setMemory({ folder, body }: Call): Promise<Edit | CommandReply> {
  const { cmd, log } = t.instructions
  if (body === '') return refuse(cmd.emptyStdin)
  return memory(folder, body, log.memorySet, cmd.memorySet)
}

async function clearMemory({ folder }: Call): Promise<Edit> {
  const { cmd, log } = t.instructions
  return memory(folder, '', log.memoryCleared, cmd.memoryCleared)
}

function memory(folder: string, text: string, log: string, reply: string): Edit {
  return {
    log,
    async apply() {
      await writeOrRemove(claudeMdOf(folder), text)
      return { reply, change: { what: 'memory-set', text } }
    },
  }
}

// The history

const LISTED = 20
const MOST_LISTED = 200
/** How far back the message of a restored version is looked for. */
const SEARCHED = 1000

async function listHistory({ folder, words }: Call): Promise<CommandReply> {
  const { cmd } = t.instructions
  const count = asWhole(Number(words[0]), 1) ?? LISTED
  const entries = await historyOf(folder, Math.min(count, MOST_LISTED))
  return say(entries.map(cmd.historyRow).join('\n') || cmd.historyEmpty)
}

async function showVersion({ folder, words }: Call): Promise<CommandReply> {
  const { cmd } = t.instructions
  const rev = words[0]?.toLowerCase()
  if (rev === undefined) return refuse(cmd.noRev)
  const diff = await diffOf(folder, rev)
  return diff === null ? refuse(cmd.unknownRev(rev)) : say(diff.trim() || cmd.emptyDiff)
}

async function restoreVersion({ folder, words }: Call): Promise<Edit | CommandReply> {
  const { cmd, log } = t.instructions
  const rev = words[0]?.toLowerCase()
  if (rev === undefined) return refuse(cmd.noRev)
  const commit = await commitOf(folder, rev)
  if (commit === null) return refuse(cmd.unknownRev(rev))
  return {
    log: log.restored(rev),
    async apply(message) {
      const restored = await restoreTo(folder, commit, message)
      // A version from before the upgrade brings its files back.
      await absorbLegacy(folder)
      if (!restored.ok || !restored.changed) return { reply: cmd.restoreSame(rev), change: null }
      const entries = await historyOf(folder, SEARCHED)
      const version = entries.find(entry => entry.rev.startsWith(rev))
      return {
        reply: cmd.restored(rev),
        change: { what: 'restored', rev, message: version?.message ?? '' },
      }
    },
  }
}
