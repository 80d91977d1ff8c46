interface OpenDialog {
  depth: number
  panel: HTMLElement
}

/**
 * Every open dialog. Plain data of the page, because key listeners that were registered earlier run
 * before a dialog's own and have to know at that moment.
 */
const dialogs: OpenDialog[] = []

/** Every key listener of the window steps aside while this holds. */
export function isModalOpen(): boolean {
  return dialogs.length > 0
}

/** Only this dialog answers Escape and Tab. */
export function isTop(depth: number): boolean {
  return isModalOpen() && depth === Math.max(...dialogs.map(dialog => dialog.depth))
}

export function topPanel(): HTMLElement | null {
  return dialogs.find(dialog => isTop(dialog.depth))?.panel ?? null
}

/** Gives back what takes the dialog off the list. */
export function addDialog(depth: number, panel: HTMLElement): () => void {
  const dialog = { depth, panel }
  dialogs.push(dialog)
  return () => {
    const index = dialogs.indexOf(dialog)
    if (index >= 0) dialogs.splice(index, 1)
  }
}

/** An element with this attribute answers Escape itself as long as the focus is inside it. */
export const ESCAPE_OWN = 'data-escape-own'

export function escapeClaimed(): boolean {
  return !!document.activeElement?.closest(`[${ESCAPE_OWN}]`)
}
