import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isComposing } from '../keys/is-composing'
import { escapeClaimed, isModalOpen } from './open-dialogs'

/** Whoever waits for an Escape. What was opened last answers first, and then nobody else. */
const waiting: ((event: KeyboardEvent) => void)[] = []

function ask(event: KeyboardEvent): void {
  for (const answer of waiting.toReversed()) answer(event)
}

/**
 * Escape for what lies over the page without blocking it, such as a drawer. `beside`: the drawer, when
 * the user goes on writing beside it. Then only an Escape of its own fields closes it.
 */
export function useEscape(onEscape: () => void, beside?: RefObject<HTMLElement | null>): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || !isForDrawer(event, beside)) return
    event.preventDefault()
    onEscape()
  })
  useEffect(() => {
    const answer = (event: KeyboardEvent) => onKey(event)
    waiting.push(answer)
    // Adding it again changes nothing.
    window.addEventListener('keydown', ask, true)
    return () => {
      waiting.splice(waiting.indexOf(answer), 1)
      if (waiting.length === 0) window.removeEventListener('keydown', ask, true)
    }
  }, [])
}

/** Who else an Escape can belong to. The first line that applies counts. */
function isForDrawer(event: KeyboardEvent, beside?: RefObject<HTMLElement | null>): boolean {
  const { target } = event
  if (isComposing(event)) return false
  if (isModalOpen()) return false
  if (escapeClaimed()) return false
  if (!beside || !(target instanceof Element)) return true
  if (target.closest('[role="menu"]')) return false
  return !target.matches('input, textarea') || beside.current?.contains(target) === true
}
