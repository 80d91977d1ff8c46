import type { Partly } from '../../../shared/brief'
import type { PrBrief } from '../../../shared/github/pr-brief'
import { t } from '../../../shared/i18n'

interface PrAskPrompt {
  question: string
  /** The page that the reader knows; only with the first question of a conversation. */
  brief: Partly<PrBrief> | null
  /** What the session is doing at the moment, which its copy doesn't know. */
  inFlight: string | null
}

export function prAskPrompt({ question, brief, inFlight }: PrAskPrompt): string {
  const { contract, briefHead, question: head } = t.prompt.prAsk
  const known = brief && `${briefHead}\n${prBriefText(brief)}`
  return [contract, known, inFlight, `${head}\n${question}`].filter(Boolean).join('\n\n')
}

/** The page in prose: as JSON it would make the answers talk in the names of its fields. */
function prBriefText(brief: Partly<PrBrief>): string {
  const labels = t.prompt.prAsk.brief
  const { summary, behaviors = [], decisions = [], risks = [] } = brief
  return [
    summary ?? '',
    `## ${labels.behaviors}`,
    ...behaviors.map(({ who = '', before = '', after = '' }) => {
      return `- ${who}: ${labels.before}「${before}」→ ${labels.after}「${after}」`
    }),
    `## ${labels.decisions}`,
    ...decisions.flatMap(({ by = 'ai', decision = '', why = '', rejected = [] }) => [
      `- ［${labels.by[by]}］${decision} — ${why}`,
      ...rejected.map(({ option = '', reason = '' }) => {
        return `  - ${labels.rejected}: ${option} — ${reason}`
      }),
    ]),
    `## ${labels.risks}`,
    ...risks.map(({ risk = '', revert = '', revertible }) => {
      const label = revertible ? `${labels.revertible[revertible]}。` : ''
      return `- ${risk}（${label}${labels.revert}: ${revert}）`
    }),
  ].join('\n')
}
