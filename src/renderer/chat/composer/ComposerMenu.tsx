import './composer-menu.css'
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { t } from '../../../shared/i18n'
import { isCurrentArg } from '../../../shared/session/command-args'
import {
  type ComposerCommand,
  canStack,
  toSlashScope,
} from '../../../shared/session/slash-commands'
import type { ChatLook } from '../chat-pane-props'

interface MenuProps<Row> {
  id: string
  activeIndex: number
  onPick(row: Row): void
  onHover(index: number): void
}

interface SlashMenuProps extends MenuProps<ComposerCommand> {
  candidates: ComposerCommand[]
  look: ChatLook
}

/** The session's commands that fit what is typed. */
export function SlashMenu({ candidates, look, ...menu }: SlashMenuProps) {
  const scopes = candidates.map(({ description }) => toSlashScope(description).scope)
  const oneScope = new Set(scopes).size === 1
  return (
    <MenuFrame
      {...menu}
      label={t.chat.slashMenu}
      rows={candidates}
      foot={t.chat.slashFoot(candidates.length)}
      handle={{ 'data-slash-menu': '', 'data-slash-one-scope': oneScope ? '' : undefined }}
      rowHandle={({ name }) => ({ 'data-slash': name })}
      keyOf={({ name }) => name}
      draw={command => {
        const { text, scope } = toSlashScope(command.description)
        return (
          <>
            <span
              className={canStack(command) ? 'mono' : 'mono tone-waiting'}
              data-slash-solo={canStack(command) ? undefined : ''}
            >
              /{command.name}
            </span>
            {scope && !(look && (oneScope || scope === 'user')) && (
              <span className="badge" data-slash-scope={scope}>
                {scope}
              </span>
            )}
            <span className="clip muted">{text}</span>
          </>
        )
      }}
    />
  )
}

/** The values that the one command before the text takes. */
export function ArgMenu(
  props: MenuProps<string> & { choices: string[]; current: string | undefined },
) {
  const { choices, current, ...menu } = props
  return (
    <MenuFrame
      {...menu}
      label={t.chat.argMenu}
      rows={choices}
      foot={t.chat.argFoot(choices.length)}
      handle={{ 'data-arg-menu': '' }}
      rowHandle={value => ({
        'data-slash-arg': value,
        'data-current': isCurrentArg(value, current) ? '' : undefined,
      })}
      keyOf={value => value}
      draw={value => (
        <>
          <span className="mono">{value}</span>
          {isCurrentArg(value, current) && <span className="muted">{t.chat.argCurrent}</span>}
        </>
      )}
    />
  )
}

type Handle = { [name: `data-${string}`]: string | undefined }

interface MenuFrameProps<Row> extends MenuProps<Row> {
  label: string
  rows: Row[]
  foot: string
  handle: Handle
  rowHandle(row: Row): Handle
  keyOf(row: Row): string
  draw(row: Row): ReactNode
}

function MenuFrame<Row>(props: MenuFrameProps<Row>) {
  const { id, label, rows, activeIndex, foot, onPick, onHover } = props
  const { handle, rowHandle, keyOf, draw } = props
  const list = useActiveInView(activeIndex)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps the focus in the box
    <div className="composer-menu float" onMouseDown={event => event.preventDefault()} {...handle}>
      <div
        className="composer-menu-list"
        ref={list}
        id={id}
        role="listbox"
        aria-label={label}
        tabIndex={-1}
      >
        {rows.map((row, index) => (
          <button
            key={keyOf(row)}
            id={optionId(id, index)}
            type="button"
            role="option"
            tabIndex={-1}
            className="composer-menu-row"
            aria-selected={index === activeIndex}
            data-active={index === activeIndex}
            {...rowHandle(row)}
            // Not on entering: the list also moves under a pointer that rests.
            onMouseMove={() => onHover(index)}
            onClick={() => onPick(row)}
          >
            {draw(row)}
          </button>
        ))}
      </div>
      <p className="caption faint">{foot}</p>
    </div>
  )
}

export function optionId(menuId: string, index: number): string {
  return `${menuId}-${index}`
}

/** For the list whose highlighted row is to stay in sight. */
function useActiveInView(activeIndex: number): RefObject<HTMLDivElement | null> {
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    list.current?.children[activeIndex]?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])
  return list
}
