import { messageOf } from '../../shared/result'

interface Questions {
  asked: number
  /** The newest question whose answer has been shown. */
  shown: number
  open: number
}

const questions = new Map<string, Questions>()

/**
 * Takes an answer unless a later question of the same name was answered before it: two quick turns
 * ask twice, and the slower, older answer would put the old state back.
 */
export function inOrder<T>(
  name: string,
  answer: Promise<T>,
  take: { answered(value: T): void; failed(message: string): void },
): void {
  const all = questions.get(name) ?? { asked: 0, shown: 0, open: 0 }
  questions.set(name, all)
  const number = ++all.asked
  all.open++
  const settle = (show: () => void) => {
    all.open--
    if (all.open === 0) questions.delete(name)
    if (number < all.shown) return
    all.shown = number
    show()
  }
  answer.then(
    value => settle(() => take.answered(value)),
    (error: unknown) => settle(() => take.failed(messageOf(error))),
  )
}
