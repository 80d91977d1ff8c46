import { existsSync } from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import { PREMISE_RULE, parseRuleFile } from '../../shared/instructions/repo-instructions'
import { asList, asRecord, asText, parseJson } from '../../shared/read'
import { commitAll } from './instructions-history'
import { readText, ruleFile, writeRule } from './source'

/**
 * Takes the premise of a former version, which lay in files of its own, into the premise rule. A
 * restored old version brings those files back, so this isn't done once and for all.
 */
export async function absorbLegacy(folder: string): Promise<void> {
  const premise = join(folder, 'premise.md')
  if (existsSync(premise)) {
    const text = await readText(premise)
    await appendPremise(folder, text)
    await rm(premise)
    if (text !== '') await commitAll(folder, t.instructions.log.premiseMoved)
  }
  const proposals = join(folder, 'premise-proposals.json')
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
