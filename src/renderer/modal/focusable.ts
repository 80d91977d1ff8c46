const FOCUSABLE = 'button, [href], input, select, textarea, [tabindex]'

/** What takes the focus inside an element, in the order of the document. */
export function focusables(inside: HTMLElement): HTMLElement[] {
  return [...inside.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    element => element.tabIndex >= 0 && element.checkVisibility({ visibilityProperty: true }),
  )
}

/** The same elements as the eye meets them: the styles may swap siblings, but nothing else. */
export function visualOrder(elements: HTMLElement[]): HTMLElement[] {
  const runs: HTMLElement[][] = []
  for (const element of elements) {
    const run = runs.at(-1)
    if (run?.[0]?.parentElement === element.parentElement) run?.push(element)
    else runs.push([element])
  }
  return runs.flatMap(run => (run.length === 1 ? run : run.toSorted((a, b) => place(a) - place(b))))
}

function place(element: HTMLElement): number {
  return Number.parseInt(getComputedStyle(element).order, 10) || 0
}
