import { t } from '../i18n'
import { specSkill } from './plan'
import type { ConciergeRun } from './run'
import type { ConciergePlan } from './workflow'

// What the application writes to a session that it carries from a request to a pull request.

/** The user's words, and around them how to settle the spec. Null when there are no words. */
export function conciergeInstruction(request: string, plan: ConciergePlan): string | null {
  const { kind, skills } = plan
  const { prompt } = t
  const text = request.trim()
  if (text === '') return null
  const spec = specSkill(plan)
  return [
    // At the head of the message the skill expands by itself.
    spec ? `${spec} ${text}` : text,
    '',
    // A line of its own: the instruction is recognised by it.
    prompt.specContract,
    skills.diagnose ? prompt.specDiagnoseWith(skills.diagnose) : prompt.specDiagnosePlain,
    prompt.conciergeAgreement,
    kind === 'small' ? prompt.concierge.light : prompt.bigPicture,
  ].join('\n')
}

/** `specPath` leads to the spec page, from the worktree on; null when there is none. */
export function implementInstruction(
  { parent, title, base, skills }: Pick<ConciergeRun, 'parent' | 'title' | 'base' | 'skills'>,
  specPath: string | null,
): string {
  const { promote } = t.prompt
  const { implement, review, pr } = skills
  return promote
    .implement({
      base,
      title,
      spec: promote.specLine(specPath ?? ''),
      fill: parent === null ? '' : promote.fillParent(parent),
      body: parent === null ? promote.fillBody : promote.closes(parent),
      implement: implement ? promote.implementWith(implement) : promote.implementPlain,
      review: review ? promote.reviewWith(review) : promote.reviewPlain,
      pr: pr ? promote.prWith(pr, parent) : '',
    })
    .join('\n')
}
