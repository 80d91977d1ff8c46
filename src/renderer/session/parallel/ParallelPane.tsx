import './parallel.css'
import { useState } from 'react'
import { t } from '../../../shared/i18n'
import { isOffline } from '../../../shared/session/card-rules'
import { settledKey } from '../../../shared/session/parallel-tasks'
import type { SettledTask } from '../../../shared/session/snapshot'
import { elapsedText } from '../../motion/elapsed-text'
import type { PaneProps } from '../SessionTabBody'
import { TaskReport } from './TaskReport'
import { TaskRow } from './TaskRow'
import { useParallelWork } from './use-parallel-work'

/** What runs beside the session's own turn, and what came out of it. */
export function ParallelPane({ card, controls, look }: PaneProps) {
  const texts = t.focus.parallel
  const { actions } = controls
  const { work, failure, read } = useParallelWork(card, actions)
  const [chosenKey, setChosenKey] = useState<string | null>(null)
  if (!work) return <p className="empty">{failure}</p>

  const { running, settled } = work
  const keys = settled.map((_, index) => settledKey(settled, index))
  const chosen = chosenKey === null ? undefined : settled[keys.indexOf(chosenKey)]
  return (
    <div className="parallel" data-pane="parallel" data-split={settled.length > 0 ? 'yes' : 'no'}>
      <div className="parallel-list" data-parallel="list">
        {running.length + settled.length === 0 && (
          <p className="muted" data-parallel="empty">
            {texts.empty[0]}
            <code className="inline-code">run_in_background</code>
            {texts.empty[1]}
          </p>
        )}
        {running.length > 0 && <h2>{texts.running}</h2>}
        {running.map((task, index) => (
          <TaskRow
            // A task that was sent on runs again under its id.
            key={task.id === '' ? `#${index}` : `${task.id} ${task.startedAt}`}
            task={task}
            onStop={isOffline(card) ? undefined : actions.stopBackgroundTask}
            look={look}
          />
        ))}
        {settled.length > 0 && <h2>{texts.settled}</h2>}
        {settled.map((row, index) => {
          const key = keys[index] ?? null
          return (
            <SettledRow
              key={key}
              row={row}
              chosen={row === chosen}
              onPress={() => {
                setChosenKey(row === chosen ? null : key)
                // Its output is copied a moment after its end, and no card tells of that.
                read()
              }}
            />
          )
        })}
      </div>
      {/* Another report begins at its top. */}
      <div key={chosenKey} className="parallel-body" data-parallel="body">
        {chosen ? (
          <TaskReport row={chosen} loadOutput={actions.loadTaskOutput} />
        ) : (
          settled.length > 0 && (
            <p className="empty" data-parallel="hint">
              {texts.hint}
            </p>
          )
        )}
      </div>
    </div>
  )
}

interface SettledRowProps {
  row: SettledTask
  chosen: boolean
  onPress(): void
}

function SettledRow({ row, chosen, onPress }: SettledRowProps) {
  const { task, outcome, durationMs } = row
  return (
    <button
      type="button"
      className="menu-item parallel-row"
      data-parallel="settled"
      aria-pressed={chosen}
      onClick={onPress}
    >
      <span className={outcome === 'failed' ? 'tone-error' : 'muted'}>
        {t.focus.parallel.outcome[outcome]}
      </span>
      <span className="clip" title={task.description}>
        {task.description}
      </span>
      {durationMs !== null && (
        <span className="figures muted">{elapsedText(Math.round(durationMs / 1000))}</span>
      )}
    </button>
  )
}
