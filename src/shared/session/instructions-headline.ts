import { t } from '../i18n'
import { PREMISE_RULE } from '../instructions/repo-instructions'
import type { InstructionsChange } from './events'

/** One line on a change to a repository's CLAUDE.md or rules; null for a change nobody knows. */
export function instructionsHeadline(change: InstructionsChange): string | null {
  const texts = t.chat.instructions
  switch (change.what) {
    case 'memory':
      return texts.memory
    case 'memory-set':
      return change.text === '' ? texts.memoryCleared : texts.memorySet
    case 'premise':
      return texts.premise
    case 'rule':
      if (change.name === PREMISE_RULE) return texts.premiseSet
      return change.replaced ? texts.ruleReplaced(change.name) : texts.ruleAdded(change.name)
    case 'rule-removed':
      return change.name === PREMISE_RULE ? texts.premiseRemoved : texts.ruleRemoved(change.name)
    case 'rule-review':
      return texts.ruleReview(change.name, change.review)
    case 'restored':
      return texts.restored(change.rev)
    default:
      return null
  }
}
