import type { Partly, QuestionBrief } from './brief'
import { asList, asRecord } from './read'

type Question = Partly<QuestionBrief['questions'][number]>

/** What there is of an explainer so far. A piece of another form than asked for reads as not there yet. */
export function readBrief(value: unknown): Partly<QuestionBrief> {
  const { history, questions } = asRecord(value)
  return { history: text(history), questions: asList(questions).map(readQuestion) }
}

function readQuestion(value: unknown): Question {
  const { terms, options, reason, reversible, reversibleNote } = asRecord(value)
  return {
    terms: asList(terms).map(each => {
      const { term, meaning } = asRecord(each)
      return { term: text(term), meaning: text(meaning) }
    }),
    options: asList(options).map(each => {
      const { label, effect, pros, cons, fit, recommended } = asRecord(each)
      return {
        label: text(label),
        effect: text(effect),
        pros: texts(pros),
        cons: texts(cons),
        fit: text(fit),
        recommended: flag(recommended),
      }
    }),
    reason: text(reason),
    reversible: flag(reversible),
    reversibleNote: text(reversibleNote),
  }
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

function texts(value: unknown): string[] {
  return asList(value).filter(each => typeof each === 'string')
}

function flag(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined
}
