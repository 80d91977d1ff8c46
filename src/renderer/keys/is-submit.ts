import type { KeyboardEvent } from 'react'
import { isComposing } from './is-composing'

/** ⌘⏎, which sends a form from any of its fields. */
export function isSubmit({ key, metaKey, ctrlKey, nativeEvent }: KeyboardEvent): boolean {
  return key === 'Enter' && (metaKey || ctrlKey) && !isComposing(nativeEvent)
}
