export type ToastKind = 'error' | 'success' | 'info'

export interface Toast {
  id: number
  kind: ToastKind
  text: string
  /** In milliseconds. */
  life: number
}

const SHOWN = 3

/** A repeated text stands once, as the newest: it would push out every other reason. */
export function stackToasts(toasts: Toast[], toast: Toast): Toast[] {
  return [...toasts.filter(old => old.text !== toast.text), toast].slice(-SHOWN)
}
