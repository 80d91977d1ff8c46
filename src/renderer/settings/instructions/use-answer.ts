import { useEffect, useRef, useState } from 'react'
import { messageOf } from '../../../shared/result'

export type Answer<T> =
  { kind: 'waiting' } | { kind: 'failed'; reason: string } | { kind: 'here'; value: T }

/** Asks once, when the component appears. What comes after it has gone is dropped. */
export function useAnswer<T>(ask: () => Promise<T>): Answer<T> {
  const [answer, setAnswer] = useState<Answer<T>>({ kind: 'waiting' })
  const question = useRef(ask)
  useEffect(() => {
    let open = true
    const show = (answer: Answer<T>) => {
      if (open) setAnswer(answer)
    }
    question.current().then(
      value => show({ kind: 'here', value }),
      (error: unknown) => show({ kind: 'failed', reason: messageOf(error) }),
    )
    return () => {
      open = false
    }
  }, [])
  return answer
}
