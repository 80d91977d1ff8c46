import { messageOf } from '../result'

/**
 * How a call of the page ended, as plain data. A desktop frame carries thrown errors too, but puts
 * words of its own in front of the sentence that the user then reads.
 */
type Answer = { value: unknown } | { failure: string }

export async function answerOf(run: () => unknown): Promise<Answer> {
  try {
    return { value: await run() }
  } catch (error) {
    return { failure: messageOf(error) }
  }
}

/** Throws the failure again, where the page expects it. */
export function readAnswer(answer: Answer): unknown {
  if ('failure' in answer) throw new Error(answer.failure)
  return answer.value
}
