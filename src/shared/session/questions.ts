import { asList, asRecord, asText } from '../read'

export type Question = {
  question: string
  header: string
  options: { label: string; description: string }[]
  multiSelect: boolean
}

/**
 * The questions of a permission request; none for an ordinary one. The input's shape decides, not
 * the tool's name, so that a shape nobody knows is shown as a plain request.
 */
export function parseQuestions(input: unknown): Question[] {
  return asList(asRecord(input).questions)
    .map(asRecord)
    .map(entry => ({
      question: asText(entry.question),
      header: asText(entry.header),
      options: asList(entry.options)
        .map(asRecord)
        .map(option => ({
          label: asText(option.label),
          description: asText(option.description),
        }))
        .filter(option => option.label !== ''),
      multiSelect: entry.multiSelect === true,
    }))
    .filter(({ question, options }) => question !== '' && options.length > 0)
}

/** For a question that nobody can press an answer to any more. */
export function choicesIn({ options }: Question): string {
  return options
    .map(({ label, description }) => `- ${[label, description].filter(Boolean).join(': ')}`)
    .join('\n')
}

/** Whether an answer was only pressed, and nothing of it written. */
export function isPicked({ options, multiSelect }: Question, answer: string): boolean {
  const isLabel = (text: string) => options.some(({ label }) => label === text)
  return isLabel(answer) || (multiSelect && answer.split(', ').every(isLabel))
}
