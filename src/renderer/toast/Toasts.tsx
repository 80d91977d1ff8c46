import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { Icon, type IconName } from '../icons/Icon'
import { stackToasts, type Toast, type ToastKind } from './stack-toasts'

/** Long enough to read, short enough not to sit over the conversation. */
const TOAST_LIFE_MS = 4000

export type Notify = (kind: ToastKind, text: string) => void

const ToastContext = createContext<Notify>(() => {})

/** Says how something went. The function stays the same as long as the page lives. */
export function useToast(): Notify {
  return useContext(ToastContext)
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<Toast[]>([])
  const timers = useRef(new Map<number, number>())
  const [notify] = useState<Notify>(() => {
    let count = 0
    return (kind: ToastKind, text: string) => {
      const id = count++
      setToasts(shown => stackToasts(shown, { id, kind, text }))
      const timer = window.setTimeout(() => {
        timers.current.delete(id)
        setToasts(shown => shown.filter(toast => toast.id !== id))
      }, TOAST_LIFE_MS)
      timers.current.set(id, timer)
    }
  })

  useEffect(() => {
    const running = timers.current
    return () => {
      for (const timer of running.values()) clearTimeout(timer)
      running.clear()
    }
  }, [])

  return (
    <ToastContext value={notify}>
      {children}
      <ToastHost toasts={toasts} />
    </ToastContext>
  )
}

export function ToastHost({ toasts }: { toasts: Toast[] }) {
  return (
    <div className="toast-host" data-toast-host="" role="status" aria-live="polite">
      {toasts.map(({ id, kind, text }) => (
        <div key={id} className="toast float" data-toast={kind}>
          <ToastIcon kind={kind} />
          <span>{text}</span>
        </div>
      ))}
    </div>
  )
}

const ICONS: Record<ToastKind, IconName> = { error: 'alert', success: 'check', info: 'info' }

/** A shape of its own for each kind, for those who don't tell the colours apart. */
function ToastIcon({ kind }: { kind: ToastKind }) {
  return <Icon name={ICONS[kind]} className="toast-icon" />
}
