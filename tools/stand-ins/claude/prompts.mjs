import { PROMPTS as aiReview } from './prompts/ai-review.mjs'
import { PROMPTS as brief } from './prompts/brief.mjs'
import { PROMPTS as cardSummary } from './prompts/card-summary.mjs'
import { PROMPTS as concierge } from './prompts/concierge.mjs'
import { PROMPTS as handoff } from './prompts/handoff.mjs'
import { PROMPTS as mailResult } from './prompts/mail-result.mjs'
import { PROMPTS as organizeInstructions } from './prompts/organize-instructions.mjs'
import { PROMPTS as pullRequest } from './prompts/pull-request.mjs'
import { PROMPTS as repoSetupDraft } from './prompts/repo-setup-draft.mjs'
import { PROMPTS as slackLink } from './prompts/slack-link.mjs'
import { PROMPTS as specPage } from './prompts/spec-page.mjs'
import { PROMPTS as workStatus } from './prompts/work-status.mjs'
import { PROMPTS as writers } from './prompts/writers.mjs'

/**
 * What the stand-in answers to a prompt that the application itself writes. Each feature has a file
 * in `prompts`, whose `PROMPTS` lists its own.
 * @typedef {object} KnownPrompt
 * @property {string[]} lines a line that only this prompt has, in each language
 * @property {(prompt: string, ja: boolean) => string | object | ((turn: import('./turn.mjs').Turn) => Promise<unknown>)} answer
 *   an object is meant as JSON; a function does what an instruction asks for
 */

/** @type {KnownPrompt[]} */
const known = [
  ...aiReview,
  ...brief,
  ...cardSummary,
  ...concierge,
  ...handoff,
  ...mailResult,
  ...organizeInstructions,
  ...pullRequest,
  ...repoSetupDraft,
  ...slackLink,
  ...specPage,
  ...workStatus,
  ...writers,
]

/**
 * Undefined for a prompt that nobody taught it.
 * @param {string} prompt
 */
export function knownAnswer(prompt) {
  // A prompt may quote a conversation in which others stand: its own line comes first.
  const [found] = known
    .flatMap(({ lines, answer }) => lines.map(line => ({ at: prompt.indexOf(line), answer })))
    .filter(({ at }) => at >= 0)
    .sort((a, b) => a.at - b.at)
  return found?.answer(prompt, /[ぁ-んァ-ヶ]/.test(prompt))
}
