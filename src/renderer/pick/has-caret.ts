const CARET_TYPES = new Set([
  'text',
  'search',
  'url',
  'tel',
  'password',
  'email',
  'number',
  'date',
  'time',
  'datetime-local',
  'month',
  'week',
])

/** Whether a press there puts the text caret somewhere, and so needs the focus. */
export function hasCaret(element: Element): boolean {
  const field = element.closest(
    'input, textarea, [contenteditable]:not([contenteditable="false" i])',
  )
  return field instanceof HTMLInputElement ? CARET_TYPES.has(field.type) : field !== null
}
