import { useEffect, useRef, useState } from 'react'
import { useNextUiSwitch } from '../../../src/renderer/appearance/use-next-ui-switch'
import { repoTabDrag } from '../../../src/renderer/dnd/drag-kind'
import { blockStrayDrops } from '../../../src/renderer/dnd/file-drag'
import { useDragAndDrop } from '../../../src/renderer/dnd/use-drag-and-drop'
import { useSortable } from '../../../src/renderer/dnd/use-sortable'
import { openReference } from '../../../src/renderer/links/open-reference'
import { useLinkIntercept } from '../../../src/renderer/links/use-link-intercept'
import { useLinkOpener } from '../../../src/renderer/links/use-link-opener'
import { Modal } from '../../../src/renderer/modal/Modal'
import { ESCAPE_OWN } from '../../../src/renderer/modal/open-dialogs'
import { useEscape } from '../../../src/renderer/modal/use-escape'
import { ActivityStrip } from '../../../src/renderer/motion/ActivityStrip'
import { useStalled } from '../../../src/renderer/motion/use-elapsed'
import { useToast } from '../../../src/renderer/toast/Toasts'
import type { Scenes } from '../scene'

// Made to be tried by tests: each writes what happened into the page.

export const scenes: Scenes = {
  dialogs: { draw: () => <Dialogs /> },
  sorting: { draw: () => <Sorting /> },
  dropping: { draw: () => <Dropping /> },
  links: {
    answers: {
      githubRef: repoPath =>
        repoPath === '/a/none'
          ? { ok: false, reason: 'No such place' }
          : { ok: true, owner: 'acme', repo: 'shop' },
    },
    draw: () => <Links />,
  },
  strip: { draw: () => <Strip /> },
  toasts: { draw: () => <Toasts /> },
  'next-ui': { draw: () => <NextUi /> },
}

/** A card that opens something when pressed, and the dialogs that are drawn inside it. */
function Dialogs() {
  const [log, setLog] = useState<string[]>([])
  const [open, setOpen] = useState<string[]>([])
  const [busy, setBusy] = useState(false)
  const cancel = useRef<HTMLButtonElement>(null)
  const say = (text: string) => setLog(all => [...all, text])
  const close = (name: string) => setOpen(all => all.filter(other => other !== name))
  useEscape(() => say('page escape'))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a card
    <div onClick={() => say('card click')} onKeyDown={() => say('card key')}>
      <button type="button" id="opener" onClick={() => setOpen(['outer'])}>
        Open
      </button>
      <button type="button" id="both" onClick={() => setOpen(['outer', 'inner'])}>
        Both
      </button>
      <output>{log.join(', ')}</output>
      {open.includes('outer') && (
        <Modal
          title="Outer"
          name="outer"
          closable={!busy}
          initialFocus={cancel}
          onClose={() => close('outer')}
        >
          <p>Some text to select</p>
          <input id="own" {...{ [ESCAPE_OWN]: '' }} />
          <input id="plain" />
          <div className="modal-actions">
            <button type="button" id="more" onClick={() => setOpen(['outer', 'inner'])}>
              More
            </button>
            <button type="button" disabled>
              Never
            </button>
            <button type="button" id="busy" onClick={() => setBusy(!busy)}>
              Busy
            </button>
            <button type="button" ref={cancel} id="cancel" onClick={() => close('outer')}>
              Cancel
            </button>
          </div>
          {open.includes('inner') && (
            <Modal title="Inner" name="inner" onClose={() => close('inner')} />
          )}
        </Modal>
      )}
    </div>
  )
}

function Sorting() {
  const [ids, setIds] = useState(['a', 'b', 'c', 'd'])
  const [log, setLog] = useState('')
  const list = useRef<HTMLUListElement>(null)
  const { sortingId, itemProps } = useSortable({
    list,
    ids,
    onMove(id, to) {
      setIds(all => all.filter(other => other !== id).toSpliced(to, 0, id))
      setLog(`${id} to ${to}`)
    },
  })
  useEscape(() => setLog('drawer closed'))
  return (
    <>
      <ul ref={list} style={{ width: 200 }}>
        {ids.map(id => (
          <li key={id} {...itemProps(id)}>
            <button
              type="button"
              className="menu-item"
              style={{ height: 40 }}
              onClick={() => setLog(`open ${id}`)}
            >
              {id}
            </button>
          </li>
        ))}
      </ul>
      <button type="button" id="add" onClick={() => setIds([...ids, 'e'])}>
        Add
      </button>
      <output>{log}</output>
      <i>{sortingId}</i>
    </>
  )
}

function Dropping() {
  const [dragging, setDragging] = useState<string | null>(null)
  const [log, setLog] = useState('')
  useEffect(() => blockStrayDrops(window), [])
  return (
    <>
      {['one', 'two', 'three'].map(id => (
        <Tab key={id} id={id} dragging={dragging} onDragging={setDragging} onLog={setLog} />
      ))}
      <output>{log}</output>
    </>
  )
}

function Tab(props: {
  id: string
  dragging: string | null
  onDragging(id: string | null): void
  onLog(text: string): void
}) {
  const { id, dragging, onDragging, onLog } = props
  const { over, grabbed, handlers } = useDragAndDrop(repoTabDrag, {
    id,
    draggable: true,
    draggingId: dragging,
    // The third one takes nothing.
    canAcceptDrop: other => other !== id && id !== 'three',
    onDropItem: other => onLog(`${other} on ${id}`),
    onDragStateChange: onDragging,
  })
  return (
    <div id={id} data-over={over} data-grabbed={grabbed} style={{ padding: 20 }} {...handlers}>
      {id}
    </div>
  )
}

function Links() {
  const notify = useToast()
  const { opening, open } = useLinkOpener(window.quorl)
  useLinkIntercept('/a/shop', open, (number, repoPath) =>
    openReference(window.quorl, number, repoPath, { read: null, open, notify }),
  )
  return (
    <>
      <a id="plain" href="HTTPS://x.example/">
        plain
      </a>
      <a id="mail" href="mailto:a@x.example">
        mail
      </a>
      <a id="ref" href="#12" data-gh-ref="12">
        #12
      </a>
      <section data-repo-path="/a/team">
        <a id="team" href="https://y.example/">
          <b>team</b>
        </a>
      </section>
      <a id="nowhere" href="#7" data-gh-ref="7" data-repo-path="/a/none">
        #7
      </a>
      <Modal title="With a link" name="links" onClose={() => {}}>
        <a id="inside" href="https://z.example/">
          inside
        </a>
      </Modal>
      <output>{opening ? 'opening' : 'still'}</output>
    </>
  )
}

function Strip() {
  const [id, setId] = useState('first')
  const [events, setEvents] = useState(0)
  const activity = { kind: 'thinking' } as const
  const stalled = useStalled(id, activity, events)
  return (
    <>
      <ActivityStrip sessionId={id} activity={activity} stalled={stalled} onCancel={() => {}} />
      <button type="button" id="event" onClick={() => setEvents(events + 1)}>
        Event
      </button>
      <button type="button" id="next" onClick={() => setId('second')}>
        Next session
      </button>
    </>
  )
}

function Toasts() {
  const notify = useToast()
  return ['a', 'b', 'c', 'd', 'A sentence that takes its time. '.repeat(6)].map(text => (
    <button key={text} type="button" id={text.slice(0, 1)} onClick={() => notify('info', text)}>
      {text}
    </button>
  ))
}

function NextUi() {
  const [log, setLog] = useState('')
  const { on, set } = useNextUiSwitch(
    window.quorl,
    document.documentElement,
    () => setLog('reloaded'),
    () => setLog('failed'),
  )
  return (
    <button type="button" aria-pressed={on} onClick={() => set(!on)}>
      {log || 'untouched'}
    </button>
  )
}
