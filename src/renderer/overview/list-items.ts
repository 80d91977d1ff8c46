/** The cards and folders of the list, as the eye and the arrow keys count them. */
export function listItems(grid: HTMLElement): HTMLElement[] {
  return [...grid.querySelectorAll<HTMLElement>(':scope > :is(.card, .folder)')]
}
