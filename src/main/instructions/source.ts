import { mkdir, readdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import {
  FORMER_PREMISE,
  isRuleName,
  PREMISE_RULE,
  parseRuleFile,
  type RepoRule,
  type RuleText,
  renderRuleFile,
} from '../../shared/instructions/repo-instructions'
import { readGiven } from '../stores/given-file'
import { isMissing } from '../stores/json-file'
import { writeWhole } from '../stores/write-whole'

// One folder of instructions: CLAUDE.md, and a file for each rule.

export interface InstructionsSource {
  claudeMd: string
  /** In reading order: by file name. */
  rules: RepoRule[]
}

export async function readSource(folder: string): Promise<InstructionsSource> {
  const names = await ruleNames(join(folder, 'rules'))
  const [claudeMd, ...files] = await Promise.all([
    readText(claudeMdOf(folder)),
    ...names.map(name => readWhole(ruleFile(folder, name))),
  ])
  return {
    claudeMd,
    rules: names.map((name, i) => ({ name, ...parseRuleFile(files[i] ?? '') })),
  }
}

const MAX_BYTES = 16 * 1024 * 1024

/** Sessions can write here, too. */
async function readWhole(file: string): Promise<string> {
  return (await readGiven(file, { limit: MAX_BYTES })).toString()
}

/** The ending counts in the order: "api-docs.md" comes before "api.md". */
async function ruleNames(folder: string): Promise<string[]> {
  return (await filesIn(folder))
    .filter(file => file.endsWith('.md'))
    .sort()
    .map(file => file.slice(0, -'.md'.length))
    .filter(name => isRuleName(name) && name !== FORMER_PREMISE)
}

async function filesIn(folder: string): Promise<string[]> {
  return readdir(folder).catch(error => {
    if (isMissing(error)) return []
    throw error
  })
}

export function ordered(rules: RepoRule[]): RepoRule[] {
  const isPremise = ({ name }: RepoRule) => name === PREMISE_RULE
  return [...rules.filter(isPremise), ...rules.filter(rule => !isPremise(rule))]
}

export function claudeMdOf(folder: string): string {
  return join(folder, 'CLAUDE.md')
}

export function ruleFile(folder: string, name: string): string {
  return join(folder, 'rules', `${name}.md`)
}

/** Null when there is no such rule. */
export async function readRule(folder: string, name: string): Promise<RepoRule | null> {
  try {
    return { name, ...parseRuleFile(await readWhole(ruleFile(folder, name))) }
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}

type RuleChange = Pick<RepoRule, 'name' | 'paths' | 'body'> & { skipReview?: boolean }

/** A change that doesn't name the review switch leaves it as it is. */
export async function setRule(folder: string, rule: RuleChange): Promise<{ ok: true }> {
  const { name, body } = rule
  const paths = rule.paths.map(glob => glob.trim()).filter(glob => glob !== '')
  const skipReview = rule.skipReview ?? (await readRule(folder, name))?.skipReview
  await writeRule(folder, { name, paths, body, ...(skipReview && { skipReview }) })
  return { ok: true }
}

/** The premise is always read and never reviewed, whatever is asked for. */
export async function writeRule(folder: string, { name, ...rule }: RepoRule): Promise<void> {
  const text: RuleText = name === PREMISE_RULE ? { paths: [], body: rule.body } : rule
  const file = ruleFile(folder, name)
  await mkdir(dirname(file), { recursive: true })
  await writeWhole(file, renderRuleFile(text), { near: folder })
}

export async function removeRule(folder: string, name: string): Promise<void> {
  await rm(ruleFile(folder, name), { force: true })
}

/**
 * Empty without a file. Any other failure is thrown: taken for an empty file, it would cost the
 * text that is there.
 */
export async function readText(file: string): Promise<string> {
  try {
    return (await readWhole(file)).trim()
  } catch (error) {
    if (isMissing(error)) return ''
    throw error
  }
}

/** As a paragraph of its own. */
export async function appendText(file: string, text: string): Promise<void> {
  const current = await readText(file)
  await writeOrRemove(file, current === '' ? text : `${current}\n\n${text.trim()}`)
}

/** An empty text leaves no file. */
export async function writeOrRemove(file: string, text: string): Promise<void> {
  const trimmed = text.trim()
  if (trimmed === '') return rm(file, { force: true })
  const folder = dirname(file)
  await mkdir(folder, { recursive: true })
  // Beside the folder: a rest of it inside would enter the history.
  await writeWhole(file, `${trimmed}\n`, { near: folder })
}
