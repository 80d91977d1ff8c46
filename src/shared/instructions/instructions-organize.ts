import { t } from '../i18n'
import { asRecord, parseJson } from '../read'
import { type Refusal, refuse } from '../result'
import { FORMER_PREMISE, isRuleName, PREMISE_RULE, type RepoRule } from './repo-instructions'

/** Instructions as they were tidied up. The premise isn't among the rules: nobody may rewrite it. */
export interface OrganizedInstructions {
  claudeMd: string
  rules: Pick<RepoRule, 'name' | 'paths' | 'body'>[]
}

/** Reads what `claude` answered. It is to replace all that the sessions read, so nothing is guessed. */
export function readOrganized(raw: string): ({ ok: true } & OrganizedInstructions) | Refusal {
  const { badJson, empty, noJson, shape } = t.instructions.organizeBad
  const json = raw.slice(raw.indexOf('{'), raw.lastIndexOf('}') + 1)
  if (!json.startsWith('{')) return refuse(noJson)
  const answer = parseJson(json)
  if (answer === undefined) return refuse(badJson)
  const { claudeMd, rules: list } = asRecord(answer)
  if (typeof claudeMd !== 'string' || !Array.isArray(list)) return refuse(shape)
  const rules: OrganizedInstructions['rules'] = []
  for (const entry of list) {
    const rule = readRule(
      entry,
      rules.map(({ name }) => name),
    )
    if (typeof rule === 'string') return refuse(rule)
    rules.push(rule)
  }
  if (claudeMd.trim() === '' && rules.length === 0) return refuse(empty)
  return { ok: true, claudeMd: claudeMd.trim(), rules }
}

/** Answers the reason when it can't be used. */
function readRule(
  entry: unknown,
  taken: string[],
): OrganizedInstructions['rules'][number] | string {
  const { badName, duplicate, emptyBody, premise, shape } = t.instructions.organizeBad
  if (typeof entry !== 'object' || entry === null || Array.isArray(entry)) return shape
  const { name, paths = [], body } = asRecord(entry)
  if (typeof name !== 'string' || !isRuleName(name)) return badName(String(name))
  if (name === PREMISE_RULE || name === FORMER_PREMISE) return premise
  if (taken.includes(name)) return duplicate(name)
  if (!isTextList(paths)) return shape
  if (typeof body !== 'string' || body.trim() === '') return emptyBody(name)
  const globs = paths.map(glob => glob.trim()).filter(glob => glob !== '')
  return { name, paths: globs, body: body.trim() }
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every(item => typeof item === 'string')
}
