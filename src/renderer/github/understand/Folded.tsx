import { type ReactNode, useState } from 'react'
import { Icon } from '../../icons/Icon'

interface FoldedProps {
  tag?: string
  /** The tag is a reason to look twice. */
  warning?: boolean
  headline?: string
  /** Stands under the headline, folded or not. */
  line?: string
  children?: ReactNode
}

/** The headline decides whether the rest is read. */
export function Folded({ tag, warning, headline, line, children }: FoldedProps) {
  const [open, setOpen] = useState(false)
  const head = (
    <>
      {tag && <span className={warning ? 'badge fail' : 'badge'}>{tag}</span>}
      <b>{headline}</b>
      {children && <Icon name="right" size={12} className="understand-sign" />}
      {line && <span>{line}</span>}
    </>
  )
  return (
    <div className="understand-fold" data-understand="item">
      {children ? (
        <button type="button" aria-expanded={open} onClick={() => setOpen(!open)}>
          {head}
        </button>
      ) : (
        <div>{head}</div>
      )}
      {open && <dl>{children}</dl>}
    </div>
  )
}
