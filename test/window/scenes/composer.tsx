import '../../../src/renderer/rooms/shell.css'
import { useRef, useState } from 'react'
import { isNextUi } from '../../../src/renderer/appearance/appearance'
import { attachApi } from '../../../src/renderer/chat/attachments/attach-api'
import { Composer, type ComposerProps } from '../../../src/renderer/chat/composer/Composer'
import { Draft, type DraftState } from '../../../src/renderer/chat/composer/draft'
import { Modal } from '../../../src/renderer/modal/Modal'
import { ESCAPE_OWN } from '../../../src/renderer/modal/open-dialogs'
import { useEscape } from '../../../src/renderer/modal/use-escape'
import type { Scenes } from '../scene'

export const scenes: Scenes = {
  /** As in a drawer: no commands, no shell, no files. */
  plain: { draw: () => <Plain /> },
  escape: { draw: () => <Escape /> },
  /** Whatever can stand in it, in the look of the layout. */
  states: { draw: () => <States /> },
}

function Plain() {
  const [draft] = useState(() => new Draft())
  const [log, setLog] = useState('')
  return (
    <div style={{ padding: 40 }}>
      <Composer draft={draft} onSend={setLog} commands={[]} placeholder="Ask" />
      <output>{log}</output>
    </div>
  )
}

const COMMANDS = [
  { name: 'review', description: 'Reviews the changes of this branch (project)', argumentHint: '' },
].map(command => ({ ...command, stackable: true }))

const LONG = 'エラー文は入力欄の下に出して、英語の文言もそろえてください。\n'.repeat(3)

const STATES: [Partial<DraftState>, Partial<ComposerProps>?][] = [
  [{ text: '/re', caret: 3 }],
  [{}],
  [{ text: LONG, chips: COMMANDS }],
  [{ attached: [{ id: 1, path: '/home/sample/税込み価格.xlsx', url: null }] }],
  [{ text: 'git status --short', shell: true }],
  [{}, { pending: true }],
  [{}, { waits: 'You can send later' }],
]

function States() {
  const [drafts] = useState(() =>
    STATES.map(([state]) => {
      const draft = new Draft()
      draft.change(now => ({ ...now, ...state }))
      return draft
    }),
  )
  return (
    <main className="page" style={{ height: '100%' }}>
      <div style={{ display: 'grid', gap: 20, paddingTop: 100 }}>
        {STATES.map(([, props], at) => (
          <Composer
            // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
            key={at}
            look={isNextUi(document.documentElement) ? 'next' : undefined}
            draft={drafts[at]!}
            onSend={() => {}}
            onShell={() => {}}
            commands={COMMANDS}
            attach={attachApi('s')}
            {...props}
          />
        ))}
      </div>
    </main>
  )
}

/** Everything that can want an Escape, around a drawer that closes by it. */
function Escape() {
  const [draft] = useState(() => new Draft())
  const [open, setOpen] = useState(true)
  const [dialog, setDialog] = useState(false)
  return (
    <div style={{ display: 'grid', gap: 20, padding: '200px 600px 40px 40px' }}>
      {open && <Drawer onClose={() => setOpen(false)} />}
      <Composer draft={draft} onSend={() => {}} commands={COMMANDS} />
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
