import { useRef, useState } from 'react'
import { Composer } from '../../../src/renderer/chat/composer/Composer'
import { Draft } from '../../../src/renderer/chat/composer/draft'
import { Modal } from '../../../src/renderer/modal/Modal'
import { ESCAPE_OWN } from '../../../src/renderer/modal/open-dialogs'
import { useEscape } from '../../../src/renderer/modal/use-escape'
import type { Scenes } from '../scene'

export const scenes: Scenes = {
  /** As in a drawer: no commands, no shell, no files. */
  plain: { draw: () => <Plain /> },
  escape: { draw: () => <Escape /> },
}

function Plain() {
  const [draft] = useState(() => new Draft())
  const [log, setLog] = useState('')
  return (
    <div style={{ padding: 40 }}>
      <Composer draft={draft} onSend={setLog} busy={false} commands={[]} placeholder="Ask" />
      <output>{log}</output>
    </div>
  )
}

const COMMANDS = [{ name: 'review', description: '', argumentHint: '' }].map(command => ({
  ...command,
  stackable: true,
}))

/** Everything that can want an Escape, around a drawer that closes by it. */
function Escape() {
  const [draft] = useState(() => new Draft())
  const [open, setOpen] = useState(true)
  const [dialog, setDialog] = useState(false)
  return (
    <div style={{ display: 'grid', gap: 20, padding: '200px 600px 40px 40px' }}>
      {open && <Drawer onClose={() => setOpen(false)} />}
      <Composer draft={draft} onSend={() => {}} busy={false} commands={COMMANDS} />
      <div role="menu">
        <button type="button" role="menuitem" id="menu">
          Menu
        </button>
      </div>
      <input id="own" {...{ [ESCAPE_OWN]: '' }} />
      <button type="button" id="button" onClick={() => setDialog(true)}>
        Button
      </button>
      {dialog && <Modal title="Dialog" name="dialog" onClose={() => setDialog(false)} />}
    </div>
  )
}

function Drawer({ onClose }: { onClose(): void }) {
  const drawer = useRef<HTMLElement>(null)
  useEscape(onClose, drawer)
  return (
    <aside className="drawer" ref={drawer}>
      <input id="inside" />
    </aside>
  )
}
