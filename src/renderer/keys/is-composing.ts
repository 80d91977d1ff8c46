/**
 * The key belongs to the Japanese text being written. Some input methods end it with an Enter that
 * no longer says so and is known by its old code only.
 */
export function isComposing(event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>): boolean {
  return event.isComposing || event.keyCode === 229
}
