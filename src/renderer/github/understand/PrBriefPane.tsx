import { type ReactNode, useEffect, useRef, useState } from 'react'
import { type BriefSection, writingSection } from '../../../shared/github/brief-page'
import type { GithubRef } from '../../../shared/github/github-view'
import { isStale, type PrBriefView, prBriefKey } from '../../../shared/github/pr-brief'
import { t } from '../../../shared/i18n'
import { messageOf } from '../../../shared/result'
import { BriefIndex } from './BriefIndex'
import { Behaviors, Decisions, Risks } from './BriefSections'
import { forgetStarts } from './start-times'
import { Flow, Ghost } from './writing'

interface PrBriefPaneProps {
  pr: GithubRef
  /** The newest commit of the pull request. */
  headOid: string
}

/**
 * The page about a pull request. It is written when it is first shown, and has its final form from the
 * beginning: what comes fills the places that wait for it. Give it the pull request's key as `key`.
 */
export function PrBriefPane({ pr, headOid }: PrBriefPaneProps) {
  const { view, remake } = useBrief(pr)
  const silent = useSilence(view)
  const page = useRef<HTMLElement>(null)
  const texts = t.github.understand
  const { summary, behaviors = [], decisions = [], risks = [] } = view?.brief ?? {}
  const ready = view?.state === 'ready'
  const failed = view?.state === 'failed'
  const writing = writingSection(view)
  const filled = { summary, behaviors: behaviors[0], decisions: decisions[0], risks: risks[0] }
  const waiting =
    writing && (Object.keys(filled) as BriefSection[]).find(section => !filled[section])

  const section = (name: Exclude<BriefSection, 'summary'>, heading: string, items: ReactNode) => (
    <section data-understand={name}>
      <h3>{heading}</h3>
      <Flow on={writing === name} />
      {filled[name] && items}
      {!filled[name] && ready && <p className="muted">{texts.absent}</p>}
      {!filled[name] && !ready && !failed && <Ghost shape={name} live={waiting === name} />}
    </section>
  )
  if (view?.state === 'offered') {
    return (
      <article className="understand-page" data-github="brief">
        <Notice text={texts.offered} button={texts.make} onPress={remake} />
      </article>
    )
  }
  return (
    <article className="understand-page" data-github="brief" ref={page}>
      {ready && isStale(view, headOid) && <Notice text={texts.stale} onPress={remake} />}
      {failed && <Notice text={view.error ?? ''} onPress={remake} />}
      {silent && <Notice text={texts.silent} onPress={remake} />}
      {summary && <p className="understand-summary">{summary}</p>}
      {!summary && !ready && !failed && <Ghost shape="summary" live={waiting === 'summary'} />}
      <BriefIndex id={startId(pr)} view={view} page={page} />
      {section('behaviors', texts.behavior, <Behaviors items={behaviors} />)}
      {section('decisions', texts.decisions, <Decisions items={decisions} ready={ready} />)}
      {section('risks', texts.risks, <Risks items={risks} />)}
      {view?.source === 'pr' && <p className="note">{texts.noSession}</p>}
    </article>
  )
}

interface NoticeProps {
  text: string
  button?: string
  onPress(): void
}

function Notice({ text, button = t.github.understand.remake, onPress }: NoticeProps) {
  return (
    <p className="understand-notice" role="status">
      <span>{text}</span>
      <button type="button" className="btn small" data-understand="remake" onClick={onPress}>
        {button}
      </button>
    </p>
  )
}

const SILENCE_MS = 60_000

/** The writer has told nothing for so long that it may never again. */
function useSilence(view: PrBriefView | null): boolean {
  const [silent, setSilent] = useState<PrBriefView | null>(null)
  useEffect(() => {
    if (view?.state !== 'making') return
    const timer = setTimeout(() => setSilent(view), SILENCE_MS)
    return () => clearTimeout(timer)
  }, [view])
  return view !== null && silent === view
}

function startId(pr: GithubRef): string {
  return `${prBriefKey(pr)}#brief`
}

function useBrief(pr: GithubRef) {
  const [view, setView] = useState<PrBriefView | null>(null)
  const key = prBriefKey(pr)
  const failure = (error: unknown): PrBriefView => ({
    key,
    state: 'failed',
    brief: {},
    source: null,
    headOid: '',
    error: t.github.understand.failed(messageOf(error)),
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says which one it is
  useEffect(() => {
    let left = false
    const stop = window.quorl.onPrBrief(pushed => {
      if (pushed.key === key) setView(pushed)
    })
    const show = (answer: PrBriefView) => {
      if (left) return
      // What was pushed meanwhile is newer than an answer that says that the writing began.
      setView(now => (now && now.state !== 'failed' && answer.state === 'making' ? now : answer))
    }
    window.quorl.openPrBrief(pr).then(show, error => show(failure(error)))
    return () => {
      left = true
      stop()
    }
  }, [key])

  const remake = () => {
    forgetStarts(startId(pr))
    window.quorl.remakePrBrief(pr).then(
      answer =>
        setView(now => {
          const grew = now?.state === 'making' && Object.keys(now.brief).length > 0
          return grew && answer.state === 'making' ? now : answer
        }),
      error => setView(failure(error)),
    )
  }
  return { view, remake }
}
