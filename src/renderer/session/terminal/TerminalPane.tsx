import '@xterm/xterm/css/xterm.css'
import './terminal.css'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { t } from '../../../shared/i18n'
import type { TerminalView } from '../../../shared/session/terminal'
import { handsFree } from '../../keys/hands-free'
import { isModalOpen } from '../../modal/open-dialogs'
import { TerminalScreen } from './terminal-screen'

interface TerminalPaneProps {
  sessionId: string
  /** Where the hands were when the terminal was chosen; null when it comes by itself. */
  chosenFrom: Element | null
}

/** A shell in the session's worktree. It runs on while the pane is away. */
export function TerminalPane({ sessionId, chosenFrom }: TerminalPaneProps) {
  const [view, setView] = useState<TerminalView>({ state: 'idle', notice: null })
  const element = useRef<HTMLDivElement>(null)
  const screen = useRef<TerminalScreen>(null)
  const isAbsent = view.state === 'idle' && view.notice !== null

  const takeHands = useEffectEvent(() => {
    const chosen = document.activeElement === chosenFrom && !isModalOpen()
    // Otherwise a half-written instruction would go on in the shell, and Enter would run it.
    if (chosen || handsFree()) screen.current?.focus()
  })
  useEffect(() => {
    if (!element.current) return
    const made = new TerminalScreen(sessionId, element.current, setView)
    screen.current = made
    takeHands()
    return () => made.dispose()
  }, [sessionId])
  useEffect(() => {
    // It comes back in place of the button that was pressed.
    if (!isAbsent) takeHands()
  }, [isAbsent])

  return (
    <div className="session-pane terminal" data-pane="terminal">
      {view.notice !== null && (
        <div className="terminal-notice" data-terminal="notice" role="status">
          <span className="clip" title={view.notice}>
            {view.notice}
          </span>
          <button
            type="button"
            className="btn small"
            data-terminal="restart"
            onClick={() => screen.current?.restart()}
          >
            {t.viewer.terminal.reopen}
          </button>
        </div>
      )}
      <div ref={element} className="terminal-screen" data-terminal="screen" hidden={isAbsent} />
    </div>
  )
}
