import { t } from '../../shared/i18n'
import { useUpdateRun } from '../notices/use-update-run'

interface UpdateNoticeProps {
  /** The version that waits to be installed. */
  ready: string | null
  /** Sessions that the restart would interrupt. */
  running: number
}

export function UpdateNotice({ ready, running }: UpdateNoticeProps) {
  const { phase, text, hands, ...update } = useUpdateRun(running)
  if (!ready) return null
  const texts = t.overview.update
  return (
    <div>
      <span
        className={phase === 'failed' ? 'tone-error clip' : 'muted clip'}
        title={text}
        data-update=""
      >
        {text}
      </span>
      {phase === 'confirming' && (
        <>
          <span className="tone-waiting" data-update-question="">
            {texts.confirm(running)}
          </span>
          <button type="button" className="btn small danger" onClick={update.start}>
            {texts.run}
          </button>
          <button ref={hands} type="button" className="btn small" onClick={update.cancel}>
            {texts.cancel}
          </button>
        </>
      )}
      {(phase === 'idle' || phase === 'failed') && (
        <button ref={hands} type="button" className="btn small" onClick={update.restart}>
          {texts.restart}
        </button>
      )}
    </div>
  )
}
