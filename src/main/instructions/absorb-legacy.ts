import { existsSync } from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import { PREMISE_RULE, parseRuleFile } from '../../shared/instructions/repo-instructions'
import { asList, asRecord, asText, parseJson } from '../../shared/read'
import { commitAll, hasHistory } from './instructions-history'
import { readText, ruleFile, writeRule } from './source'

const premiseOf = (folder: string) => join(folder, 'premise.md')
const proposalsOf = (folder: string) => join(folder, 'premise-proposals.json')

/** Whether the folder has its history, and nothing is left to take over. */
export function upgraded(folder: string): boolean {
  return hasHistory(folder) && ![premiseOf(folder), proposalsOf(folder)].some(existsSync)
}

/**
 * Takes the premise of a former version, which lay in files of its own, into the premise rule. A
 * restored old version brings those files back, so this isn't done once and for all.
 */
export async function absorbLegacy(folder: string): Promise<void> {
  // They go in the end, also one that is damaged: the history keeps them as they were.
  if (!upgraded(folder)) await commitAll(folder, t.instructions.outside)
  const premise = premiseOf(folder)
  if (existsSync(premise)) {
    const text = await readText(premise)
    await appendPremise(folder, text)
    await rm(premise)
    if (text !== '') await commitAll(folder, t.instructions.log.premiseMoved)
  }
  const proposals = proposalsOf(folder)
  if (existsSync(proposals)) {
    const texts = readProposals(await readFile(proposals, 'utf8'))
    for (const text of texts) await appendPremise(folder, text)
    await rm(proposals)
    await commitAll(folder, t.instructions.log.proposalsImported(texts.length))
  }
}

/** A text that is already there is left out: the step before this one may have been cut off. */
async function appendPremise(folder: string, text: string): Promise<void> {
  const added = text.trim()
  const { body } = parseRuleFile(await readText(ruleFile(folder, PREMISE_RULE)))
  if (body.includes(added)) return
  const next = body === '' ? added : `${body}\n\n${added}`
  await writeRule(folder, { name: PREMISE_RULE, paths: [], body: next })
}

function readProposals(text: string): string[] {
  return asList(parseJson(text))
    .map(proposal => asText(asRecord(proposal).text))
    .filter(proposal => proposal.trim() !== '')
}
