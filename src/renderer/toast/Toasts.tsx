import {
  type CSSProperties,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react'
import { Icon, type IconName } from '../icons/Icon'
import { stackToasts, type Toast, type ToastKind } from './stack-toasts'
import { toastLife } from './toast-life'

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
    let shown: Toast[] = []
    const show = (next: Toast[]) => {
      shown = next
      setToasts(next)
    }
    return (kind: ToastKind, text: string) => {
      const id = count++
      const life = toastLife([
        ...shown.filter(toast => toast.text !== text).map(toast => toast.text),
        text,
      ])
      show(stackToasts(shown, { id, kind, text, life }))
      const timer = window.setTimeout(() => {
        timers.current.delete(id)
        show(shown.filter(toast => toast.id !== id))
      }, life)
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
      {toasts.map(({ id, kind, text, life }) => (
        <div
          key={id}
          className="toast float"
          data-toast={kind}
          style={{ '--life': `${life}ms` } as CSSProperties}
        >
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
