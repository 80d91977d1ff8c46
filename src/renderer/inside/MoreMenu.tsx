import './more-menu.css'
import {
  type FocusEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import type { DisposeResult } from '../../shared/session/launch'
import { isComposing } from '../keys/is-composing'
import { useEscape } from '../modal/use-escape'
import { ToolButton } from '../name-tag/ToolButton'
import { RemoveDialog } from '../session-remove/RemoveDialog'
import { removeKindOf } from '../session-remove/remove-words'
import { useSessionRemove } from '../session-remove/use-session-remove'

type Handles = Record<`data-${string}`, string>

export interface MoreEntry {
  label: string
  onSelect(): void
  /** Its lasting handle. */
  data: Handles
}

export interface MoreToggle {
  label: string
  hint: string
  on: boolean
  onToggle(): void
  data: Handles
}

interface MoreMenuProps {
  card: CardData
  onRemove(): Promise<DisposeResult>
  /** For a key that asks before the removal too. */
  removeRef: Ref<{ ask(): void }>
  toggles: MoreToggle[]
  actions: MoreEntry[]
  /** Stands with the removal. */
  extra: MoreEntry[]
}

/** What is seldom done with a session, and its removal. */
export function MoreMenu({ card, removeRef, ...props }: MoreMenuProps) {
  const [open, setOpen] = useState(false)
  const place = useRef<HTMLSpanElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const remove = useSessionRemove(props.onRemove)
  useImperativeHandle(removeRef, () => ({ ask: remove.ask }))

  const close = () => {
    // Before its entries go, and the focus with them.
    button.current?.focus()
    setOpen(false)
  }
  const leave = ({ relatedTarget }: FocusEvent) => {
    if (relatedTarget && !place.current?.contains(relatedTarget)) setOpen(false)
  }
  useEffect(() => {
    if (!open) return
    const onPress = ({ target }: PointerEvent) => {
      if (target instanceof Node && !place.current?.contains(target)) setOpen(false)
    }
    window.addEventListener('pointerdown', onPress, true)
    return () => window.removeEventListener('pointerdown', onPress, true)
  }, [open])

  const removal: MoreEntry = {
    label: t.nextSessions.remove,
    onSelect: remove.ask,
    data: { 'data-remove': 'open' },
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears when the focus leaves what is inside */}
      <span className="more" ref={place} onBlur={leave}>
        <ToolButton
          ref={button}
          icon="more"
          name={t.nextSession.tools.more}
          aria-haspopup="menu"
          aria-expanded={open}
          data-more="open"
          onClick={() => setOpen(!open)}
        />
        {open && (
          <Menu
            toggles={props.toggles}
            actions={props.actions}
            final={[removal, ...props.extra]}
            onClose={close}
          />
        )}
      </span>
      {remove.asking && (
        <RemoveDialog sessionId={card.sessionId} remove={remove} kind={removeKindOf(card.state)} />
      )}
    </>
  )
}

interface MenuProps {
  toggles: MoreToggle[]
  actions: MoreEntry[]
  /** They stand apart. */
  final: MoreEntry[]
  onClose(): void
}

function Menu({ toggles, actions, final, onClose }: MenuProps) {
  const own = useRef<HTMLDivElement>(null)
  useEscape(onClose)
  const entries = () => [...(own.current?.querySelectorAll('button') ?? [])]
  useLayoutEffect(() => {
    const first = own.current?.querySelector<HTMLElement>('[aria-checked], [data-remove]')
    first?.focus()
  }, [])

  const onKeyDown = (event: KeyboardEvent) => {
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (by === undefined || isComposing(event.nativeEvent)) return
    event.preventDefault()
    const all = entries()
    const at = all.indexOf(document.activeElement as HTMLButtonElement)
    all.at((at + by) % all.length)?.focus()
  }
  const draw = (entry: MoreEntry) => (
    <button
      key={entry.label}
      type="button"
      role="menuitem"
      className="menu-item"
      onClick={() => {
        onClose()
        entry.onSelect()
      }}
      {...entry.data}
    >
      {entry.label}
    </button>
  )
  return (
    <div
      ref={own}
      className="more-menu menu float"
      role="menu"
      tabIndex={-1}
      aria-label={t.nextSession.tools.more}
      onKeyDown={onKeyDown}
    >
      {toggles.map(({ label, hint, on, onToggle, data }) => (
        <button
          key={label}
          type="button"
          role="menuitemcheckbox"
          aria-checked={on}
          className="menu-item more-toggle"
          onClick={onToggle}
          {...data}
        >
          <span>
            {label}
            <span className="note">{hint}</span>
          </span>
          <span className="switch-track" aria-hidden="true">
            <span className="switch-knob" />
          </span>
        </button>
      ))}
      {actions.map(draw)}
      {toggles.length + actions.length > 0 && <hr />}
      {final.map(draw)}
    </div>
  )
}
