import { type ReactNode, useState } from 'react'
import { ICON_NAMES, Icon } from '../../../src/renderer/icons/Icon'
import { Cheatsheet } from '../../../src/renderer/keys/Cheatsheet'
import { Modal } from '../../../src/renderer/modal/Modal'
import { ActivityStrip } from '../../../src/renderer/motion/ActivityStrip'
import { Beat, EmberDot, EmberLine, Halo, Rail, Spinner } from '../../../src/renderer/motion/marks'
import { ToastHost } from '../../../src/renderer/toast/Toasts'
import { WindowRoot } from '../../../src/renderer/WindowRoot'
import { t } from '../../../src/shared/i18n'
import type { Scenes } from '../scene'

export const scenes: Scenes = {
  controls: { draw: () => <Controls /> },
  marks: { draw: () => <Marks /> },
  dialog: { draw: () => <Dialogs /> },
  keys: {
    draw: () => (
      <WindowRoot>
        <Cheatsheet layer="focus" onClose={() => {}} />
      </WindowRoot>
    ),
  },
  toasts: {
    draw: () => (
      <>
        <Controls />
        <ToastHost
          toasts={[
            { id: 1, kind: 'error', life: 60_000, text: t.config.saveFailed('EACCES') },
            { id: 2, kind: 'success', life: 60_000, text: t.common.close },
            { id: 3, kind: 'info', life: 60_000, text: t.focus.openingBrowser },
          ]}
        />
      </>
    ),
  },
}

function Controls() {
  const [on, setOn] = useState(true)
  return (
    <Page>
      <h1>{t.keys.cheatsheet}</h1>
      <Row>
        <button type="button" className="btn primary">
          {t.overview.newSession}
        </button>
        <button type="button" className="btn">
          {t.overview.team.newTeam}
        </button>
        <button type="button" className="btn danger">
          {t.pending.remove.run}
        </button>
        <button type="button" className="btn quiet">
          {t.common.cancel}
        </button>
        <button type="button" className="btn primary" disabled>
          <Spinner /> {t.pending.running}
        </button>
        <button type="button" className="btn quiet icon" aria-label={t.common.close}>
          <Icon name="close" />
        </button>
        <button type="button" className="btn small">
          {t.pending.run}
        </button>
      </Row>
      <Row>
        <button type="button" className="switch" aria-pressed={on} onClick={() => setOn(!on)}>
          <span className="switch-track" aria-hidden="true">
            <span className="switch-knob" />
          </span>
          {t.pending.name}
        </button>
        <span className="badge">Autopilot #128</span>
        <kbd>⌘⏎</kbd>
        <span className="tone-running">{t.overview.totals.running}</span>
        <span className="tone-waiting">{t.overview.totals.waiting}</span>
        <span className="tone-aside">{t.overview.totals.aside}</span>
        <span className="tone-pending">{t.overview.totals.pending}</span>
        <span className="tone-error">{t.pending.runFailed}</span>
        <span className="muted">muted</span>
        <span className="faint">faint</span>
      </Row>
      <div className="tabs">
        <button type="button" className="tab" aria-pressed="true">
          {t.focus.tabs.chat}
        </button>
        <button type="button" className="tab">
          {t.focus.tabs.changes} 3
        </button>
        <button type="button" className="tab">
          {t.focus.tabs.terminal}
        </button>
      </div>
      <div style={{ display: 'grid', gridTemplateColumns: '1fr 1fr 1fr', gap: 'var(--gap-5)' }}>
        <label className="label">
          {t.common.repo}
          <input className="field" placeholder={t.common.pickRepo} />
        </label>
        <label className="label">
          {t.common.baseBranch}
          <select className="field">
            <option>main</option>
          </select>
        </label>
        <label className="label">
          {t.focus.titleModal}
          <textarea className="field" rows={3} defaultValue={t.focus.notStarted} />
        </label>
        <div className="menu float" role="menu">
          <button type="button" role="menuitem" className="menu-item">
            <Icon name="pencil" /> {t.focus.titleModal}
          </button>
          <button type="button" role="menuitem" className="menu-item">
            <Icon name="trash" /> {t.pending.remove.run}
          </button>
        </div>
      </div>
      <Row>
        {ICON_NAMES.map(name => (
          <span key={name} title={name}>
            <Icon name={name} />
          </span>
        ))}
      </Row>
      <aside className="drawer" style={{ top: 420 }}>
        <header className="drawer-head">
          <h2>{t.focus.sub.name}</h2>
          <button type="button" className="btn quiet icon small" aria-label={t.common.close}>
            <Icon name="close" />
          </button>
        </header>
        <div className="drawer-body">
          <p className="empty">{t.overview.empty}</p>
        </div>
      </aside>
    </Page>
  )
}

function Marks() {
  const since = Date.now() - 187_000
  return (
    <Page>
      <Row>
        <Spinner /> <Beat /> <Beat small />
        <span className="tone-waiting">
          <Halo />
        </span>
        <span className="tone-running">
          <EmberDot />
        </span>
        <i className="dot tone-running" />
      </Row>
      <div style={{ display: 'grid', gridTemplateColumns: '1fr 1fr 1fr', gap: 'var(--gap-5)' }}>
        {[<Rail key="1" />, <Rail key="2" tone="aside" />, <EmberLine key="3" />].map(mark => (
          <div key={mark.key} style={{ position: 'relative', height: 40 }}>
            {mark}
          </div>
        ))}
      </div>
      <ActivityStrip
        sessionId="a"
        activity={{ kind: 'thinking' }}
        stalled={false}
        since={since}
        onCancel={() => {}}
      />
      <div className="stalled">
        <ActivityStrip sessionId="b" activity={{ kind: 'thinking' }} stalled since={since} />
      </div>
      <ActivityStrip
        sessionId="c"
        activity={{
          kind: 'setup',
          progress: { index: 2, total: 3, target: 'npm ci', line: 'added 412 packages in 9s' },
        }}
        stalled={false}
        since={since}
      />
      <ActivityStrip
        sessionId="d"
        activity={{ kind: 'rate_limited', resetsAt: 1_798_600_000 }}
        stalled={false}
      />
      {(['next', undefined] as const).map(look => (
        <ActivityStrip
          key={look ?? 'old'}
          look={look}
          sessionId="e"
          activity={{ kind: 'thinking' }}
          stalled={false}
          since={since}
          onCancel={() => {}}
          onRestart={async () => {}}
        />
      ))}
    </Page>
  )
}

/** A dialog over a dialog, opened from a card whose own press opens something else. */
function Dialogs() {
  const [open, setOpen] = useState(true)
  const [inner, setInner] = useState(false)
  return (
    <Page>
      <button type="button" className="btn" onClick={() => setOpen(true)}>
        {t.pending.run}
      </button>
      {open && (
        <Modal title={t.pending.remove.title} name="remove" onClose={() => setOpen(false)}>
          <p>{t.pending.remove.confirm}</p>
          <div className="modal-actions">
            <button type="button" className="btn danger" onClick={() => setInner(true)}>
              {t.pending.remove.run}
            </button>
            <button type="button" className="btn" onClick={() => setOpen(false)}>
              {t.common.cancel}
            </button>
          </div>
          {inner && (
            <Modal title={t.keys.cheatsheet} name="inner" onClose={() => setInner(false)} />
          )}
        </Modal>
      )}
    </Page>
  )
}

function Page({ children }: { children: ReactNode }) {
  return (
    <main
      style={{
        display: 'grid',
        alignContent: 'start',
        gap: 'var(--gap-5)',
        height: '100%',
        padding: 'var(--gap-6)',
      }}
    >
      {children}
    </main>
  )
}

function Row({ children }: { children: ReactNode }) {
  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 'var(--gap-4)' }}>
      {children}
    </div>
  )
}
