import type { Carryout } from '../../../shared/changes'
import { t } from '../../../shared/i18n'
import { Note } from './messages'

/** The pull requests of the session's branch. To have none is a reason to ask the session for one. */
export function PrRows({ prs, prError }: Pick<Carryout, 'prs' | 'prError'>) {
  if (prError !== null) return <Note kind="notice">{t.changes.prFailed(prError)}</Note>
  if (prs.length === 0) return <Note kind="empty">{t.changes.noPr}</Note>
  return prs.map(({ number, url, title, state }) => (
    <p key={number} className="changes-row" data-diff="pr">
      <a className="figures" href={url} target="_blank" rel="noreferrer">
        #{number}
      </a>
      <span className="clip" title={title}>
        {title}
      </span>
      <span className="muted">{state}</span>
    </p>
  ))
}
