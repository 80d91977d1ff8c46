import { useLayoutEffect, useRef } from 'react'
import { t } from '../../../shared/i18n'
import { handsFree } from '../../keys/hands-free'
import { Spinner } from '../../motion/marks'
import type { GithubLoginControl } from './use-github-login'

/** The button that adds a GitHub account, and what there is to do until it is added. */
export function GithubLogin({ flow, start, stop }: GithubLoginControl) {
  const texts = t.accountUi.github
  const busy = flow.phase === 'starting' || flow.phase === 'waiting'
  const button = useFocusKept(busy)
  if (busy) {
    return (
      <div className="github-login" data-repo-github="login">
        {flow.phase === 'waiting' && (
          <>
            <p>{texts.enterCode}</p>
            <code className="github-code" data-repo-github="code">
              {flow.code}
            </code>
            <code className="muted">{flow.url}</code>
          </>
        )}
        <p className="muted" role="status">
          <Spinner /> {flow.phase === 'waiting' ? texts.waiting : texts.startingGh}
        </p>
        <button type="button" className="btn" ref={button} data-repo-github="cancel" onClick={stop}>
          {texts.cancel}
        </button>
      </div>
    )
  }
  return (
    <div className="github-login">
      <button type="button" className="btn" ref={button} data-repo-github="add" onClick={start}>
        {texts.add}
      </button>
      {flow.phase === 'failed' && (
        <p className="failure" role="alert" data-repo-github="login-error">
          {flow.reason}
        </p>
      )}
      {flow.phase === 'done' && (
        <p role="status" data-repo-github="login-done">
          {texts.added(flow.user)}
        </p>
      )}
      {flow.phase === 'done' && flow.warning !== null && (
        <p className="failure" role="alert" data-repo-github="login-warning">
          {flow.warning}
        </p>
      )}
    </div>
  )
}

/** One button takes the place of the other, and the hands that were on it. */
function useFocusKept(busy: boolean) {
  const button = useRef<HTMLButtonElement>(null)
  const before = useRef(busy)
  useLayoutEffect(() => {
    if (before.current !== busy && handsFree()) button.current?.focus()
    before.current = busy
  }, [busy])
  return button
}
