import './session-panel.css'
import { useLayoutEffect, useRef } from 'react'
import { t } from '../../../shared/i18n'
import { EFFORT_LEVELS } from '../../../shared/session/command-args'
import type { ModelChoice } from '../../../shared/session/models'
import { Icon } from '../../icons/Icon'
import { letGo } from '../../keys/hands-free'
import { useEscape } from '../../modal/use-escape'
import { Spinner } from '../../motion/marks'
import type { PanelAnchor } from '../../store/session-screen'
import { useStore } from '../../store/use-store'
import { useToast } from '../../toast/Toasts'
import { useModelList } from './use-model-list'
import { useWish, type Wish } from './use-wish'

interface SessionPanelProps {
  sessionId: string
  /** What the session runs on, or will start with. */
  model: string | null
  /** No process could answer. */
  offline: boolean
  anchor: PanelAnchor
  onClose(): void
}

/** Chooses the model of one session, and how long it thinks. */
export function SessionPanel({ sessionId, model, offline, anchor, onClose }: SessionPanelProps) {
  const texts = t.focus.model
  const panel = useRef<HTMLElement>(null)
  /** The panel with what it hangs at: an Escape in the composer under it closes it too. */
  const place = useRef<HTMLElement>(null)
  const notify = useToast()
  const nextUi = useStore(state => state.nextUi)
  const { list, retry } = useModelList(sessionId, offline)
  // Kept here: the list is read anew, and drawn anew, when the session wakes up.
  const modelWish = useWish()
  const effortWish = useWish()
  const close = () => {
    if (panel.current?.contains(document.activeElement)) letGo()
    onClose()
  }
  const succeed = (text: string) => {
    notify('success', text)
    close()
  }
  useEscape(close, place)
  useLayoutEffect(() => {
    place.current = panel.current?.parentElement ?? null
  }, [])

  return (
    <section
      ref={panel}
      className="session-panel float"
      aria-label={texts.title}
      data-panel="session"
      data-panel-anchor={anchor}
    >
      <header>
        <h2>{texts.title}</h2>
        {nextUi ? (
          <button
            type="button"
            className="btn quiet icon small"
            aria-label={texts.close}
            onClick={close}
          >
            <Icon name="close" size={14} />
          </button>
        ) : (
          <button type="button" className="btn quiet small" onClick={close}>
            {texts.close}
          </button>
        )}
      </header>
      {list.kind === 'loading' && (
        <p className="muted">
          <Spinner /> {texts.loading}
        </p>
      )}
      {list.kind === 'failed' && (
        <NoModels reason={list.reason} onRetry={offline ? undefined : retry} />
      )}
      {list.kind === 'ready' && (
        <ModelList
          models={list.models}
          used={usedChoice(list.models, model, nextUi)}
          wish={modelWish}
          onPick={({ value, label }) =>
            modelWish.tell(value, window.quorl.setModel(sessionId, value, label), () =>
              succeed(texts.switched(label)),
            )
          }
        />
      )}
      {!offline && (
        <EffortLevels
          wish={effortWish}
          onPick={level =>
            effortWish.tell(level, window.quorl.setEffort(sessionId, level), () =>
              succeed(texts.effortSwitched(level)),
            )
          }
        />
      )}
    </section>
  )
}

/** Without a process there is nobody to ask again, nor anybody to type to. */
function NoModels({ reason, onRetry }: { reason: string; onRetry?: () => void }) {
  const { retry, typeHint } = t.focus.model
  return (
    <>
      <p className="muted">{reason}</p>
      {onRetry && (
        <>
          <button type="button" className="btn small" data-model-retry="" onClick={onRetry}>
            {retry}
          </button>
          <p className="note">
            {typeHint[0]}
            <code className="inline-code">/model opus</code>
            {typeHint[1]}
          </p>
        </>
      )}
    </>
  )
}

/** Several names can stand for one model. In the new layout "default" leaves the mark to its own name. */
function usedChoice(models: ModelChoice[], current: string | null, nextUi: boolean) {
  const same = models.filter(({ resolved }) => resolved === current)
  return (nextUi && same.find(({ value }) => value !== 'default')) || same[0]
}

interface ModelListProps {
  models: ModelChoice[]
  used: ModelChoice | undefined
  wish: Wish
  onPick(choice: ModelChoice): void
}

function ModelList({ models, used, wish, onPick }: ModelListProps) {
  const { inUse, switchFailed } = t.focus.model
  const { underWay, refused } = wish
  return (
    <ul className="session-panel-models">
      {models.map(choice => (
        <li key={choice.value}>
          <button
            type="button"
            className="menu-item"
            data-model-option={choice.value}
            aria-current={choice === used || undefined}
            disabled={choice.disabled || underWay !== null}
            onClick={() => onPick(choice)}
          >
            <b>{choice.label}</b>
            {choice === used && <span className="small muted">{inUse}</span>}
            {underWay === choice.value && (
              <span data-model-switching="">
                <Spinner />
              </span>
            )}
          </button>
          {refused?.name === choice.value && (
            <p className="failure" role="alert" data-model-error="">
              {switchFailed(refused.reason)}
            </p>
          )}
        </li>
      ))}
    </ul>
  )
}

/** Every level, whatever the model: `claude` doesn't tell which of them it will take. */
function EffortLevels({ wish, onPick }: { wish: Wish; onPick(level: string): void }) {
  const { effort, effortFailed } = t.focus.model
  const { refused } = wish
  return (
    <>
      <h2>{effort}</h2>
      <div className="session-panel-efforts">
        {EFFORT_LEVELS.map(level => (
          <button
            key={level}
            type="button"
            className="btn small"
            data-effort-option={level}
            onClick={() => onPick(level)}
          >
            {level}
          </button>
        ))}
      </div>
      {refused && (
        <p className="failure" role="alert" data-effort-error="">
          {effortFailed(refused.name, refused.reason)}
        </p>
      )}
    </>
  )
}
