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
import { whileInFront } from './while-in-front'

export type Notify = (kind: ToastKind, text: string) => void

const ToastContext = createContext<Notify>(() => {})

/** Says how something went. The function stays the same as long as the page lives. */
export function useToast(): Notify {
  return useContext(ToastContext)
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<Toast[]>([])
  const running = useRef(new Map<number, () => void>())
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
      const giveUp = whileInFront(life, () => {
        running.current.delete(id)
        show(shown.filter(toast => toast.id !== id))
      })
      running.current.set(id, giveUp)
    }
  })

  useEffect(() => {
    const all = running.current
    return () => {
      for (const giveUp of all.values()) giveUp()
      all.clear()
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
