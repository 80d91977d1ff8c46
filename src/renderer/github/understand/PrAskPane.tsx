import { useEffect, useRef, useState } from 'react'
import type { GithubRef } from '../../../shared/github/github-view'
import type { PrAskTurn, PrAskView } from '../../../shared/github/pr-ask'
import { isStale, prBriefKey } from '../../../shared/github/pr-brief'
import { t } from '../../../shared/i18n'
import { isSubmit } from '../../keys/is-submit'
import { useKept } from '../../row-memory/row-memory'
import { TextArea } from '../../text-area/TextArea'
import { Prose } from '../Prose'
import { forgetStarts, useWritingTime } from './start-times'
import { Flow, Ghost, Phases } from './writing'

interface PrAskPaneProps {
  pr: GithubRef
  headOid: string
}

/** Half-written questions outlive what shows them: another tab, a failed reading, another link. */
const drafts = new Map<string, unknown>()

/** Where the user asks whoever made the pull request. Give it the pull request's key as `key`. */
export function PrAskPane({ pr, headOid }: PrAskPaneProps) {
  const texts = t.github.understand.ask
  const { view, turns, ask, restart } = useThread(pr)
  const [draft, setDraft] = useKept(drafts, prBriefKey(pr), '')
  const form = useRef<HTMLFormElement>(null)
  const answering = turns.at(-1)?.state === 'answering'
  const canSend = !answering && draft.trim() !== ''
  const send = () => {
    if (!canSend) return
    setDraft('')
    // The new question pushed it out of sight.
    requestAnimationFrame(() => form.current?.scrollIntoView({ block: 'nearest' }))
    ask(draft.trim()).catch(() => setDraft(now => now || draft))
  }
  return (
    <section className="understand-ask" data-github="ask">
      <h3>{texts.heading}</h3>
      {view?.source === 'pr' && <p className="note">{texts.noSession}</p>}
      {view && view.turns.length > 0 && isStale(view, headOid) && (
        <p className="understand-notice" role="status">
          <span>{texts.stale}</span>
          <button type="button" className="btn small" data-ask="restart" onClick={restart}>
            {texts.restart}
          </button>
        </p>
      )}
      {turns.map((turn, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: turns are only added
        <Turn key={at} id={turnId(pr, at)} turn={turn} pr={pr} />
      ))}
      <form
        ref={form}
        onSubmit={event => {
          event.preventDefault()
          send()
        }}
      >
        <TextArea
          className="field"
          rows={2}
          data-ask="question"
          aria-label={texts.heading}
          placeholder={texts.placeholder}
          value={draft}
          // Not disabled: the keyboard would be left nowhere with every question.
          readOnly={answering}
          aria-disabled={answering}
          onChange={event => setDraft(event.target.value)}
          onKeyDown={event => {
            if (!isSubmit(event.nativeEvent)) return
            event.preventDefault()
            send()
          }}
        />
        <button type="submit" className="btn" data-ask="send" disabled={!canSend}>
          {texts.send}
        </button>
      </form>
    </section>
  )
}

function Turn({ id, turn, pr }: { id: string; turn: PrAskTurn; pr: GithubRef }) {
  const { question, answer, state, error, phases } = turn
  const answering = state === 'answering'
  const seconds = useWritingTime(id, answering)
  return (
    <div className="understand-turn" data-ask-turn={state}>
      <p className="understand-asked">{question}</p>
      {answering && <Phases phases={phases} seconds={seconds} />}
      <Flow on={answering} />
      {(answering || answer) && (
        <div className="understand-answer" data-ask="answer">
          {answering && <Ghost shape="answer" live={answer === ''} />}
          {answer && (
            <div>
              <Prose text={answer} of={pr} />
            </div>
          )}
        </div>
      )}
      {state === 'failed' && error && (
        <p className="failure" role="alert">
          {error}
        </p>
      )}
    </div>
  )
}

function turnId(pr: GithubRef, at: number): string {
  return `${prBriefKey(pr)}#ask${at}`
}

function useThread(pr: GithubRef) {
  const key = prBriefKey(pr)
  const [view, setView] = useState<PrAskView | null>(null)
  /** A question on its way, and how many there were before it. */
  const [sent, setSent] = useState<{ question: string; before: number } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says which one it is
  useEffect(() => {
    let left = false
    const stop = window.quorl.onPrAsk(pushed => {
      if (pushed.key === key) setView(pushed)
    })
    window.quorl.openPrAsk(pr).then(
      answer => !left && setView(now => now ?? answer),
      () => {},
    )
    return () => {
      left = true
      stop()
    }
  }, [key])

  const known = view?.turns ?? []
  const turns: PrAskTurn[] =
    sent && known.length <= sent.before
      ? [...known, { question: sent.question, answer: '', state: 'answering', error: null }]
      : known

  const ask = async (question: string) => {
    setSent({ question, before: known.length })
    try {
      const answer = await window.quorl.askPr(pr, question)
      setView(now => {
        const isNewer = now?.turns.length === answer.turns.length && !!now.turns.at(-1)?.answer
        return isNewer ? now : answer
      })
    } finally {
      setSent(null)
    }
  }
  const restart = () => {
    setSent(null)
    forgetStarts(`${key}#ask`)
    window.quorl.restartPrAsk(pr).then(setView, () => {})
  }
  return { view, turns, ask, restart }
}
