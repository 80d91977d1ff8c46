/** Whoever presses it means to write. A blank presses a button, or scrolls. */
export function isWriting({ key, metaKey, ctrlKey, keyCode }: KeyboardEvent): boolean {
  if (metaKey || ctrlKey || key === ' ') return false
  // An accent that waits for its letter, or the key of an input method.
  return key.length === 1 || key === 'Dead' || keyCode === 229
}
