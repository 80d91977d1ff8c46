/** A key that writes something. A blank may also press a button, or scroll. */
export function isWriting({ key, metaKey, ctrlKey, keyCode }: KeyboardEvent): boolean {
  if (metaKey || ctrlKey || key === ' ') return false
  // An accent that waits for its letter, or the key of an input method.
  return key.length === 1 || key === 'Dead' || keyCode === 229
}
