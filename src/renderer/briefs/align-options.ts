import type { Partly, QuestionBrief } from '../../shared/brief'

type Written = Partly<QuestionBrief['questions'][number]['options'][number]>

/** The name without the mark that a model puts behind the option it recommends. */
export function optionName(label: string): string {
  return label.replace(/[(（]\s*(?:recommended|推奨)\s*[)）]$/i, '').trim()
}

/**
 * What is written about each option of a question's card, in the card's order: the writer likes to
 * begin with the one it recommends, and sometimes words a name anew.
 */
export function alignOptions(
  cardLabels: string[],
  options: Written[],
): { label: string; option: Written | null }[] {
  const left = [...options]
  const pairs = cardLabels.map(cardLabel => {
    const label = optionName(cardLabel)
    const at = left.findIndex(option => optionName(option.label ?? '') === label)
    return { label, option: at < 0 ? null : left.splice(at, 1)[0]! }
  })
  // While some are still to come, a half-written one would hang on the wrong name for a moment.
  if (options.length !== cardLabels.length) return pairs
  return pairs.map(({ label, option }) => ({ label, option: option ?? left.shift() ?? null }))
}
