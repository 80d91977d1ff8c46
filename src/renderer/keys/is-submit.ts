import { isComposing } from './is-composing'

/** ⌘⏎, which sends a form from any of its fields. */
export function isSubmit(event: KeyboardEvent): boolean {
  return event.key === 'Enter' && (event.metaKey || event.ctrlKey) && !isComposing(event)
}
