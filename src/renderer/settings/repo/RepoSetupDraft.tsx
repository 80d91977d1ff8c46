import { useEffect, useRef, useState } from 'react'
import { t } from '../../../shared/i18n'
import { messageOf, refuse } from '../../../shared/result'
import {
  isEmptyRepoSetup,
  type RepoSetup,
  type RepoSetupDraftResult,
} from '../../../shared/setup/repo-setup'
import { useUnsaved } from '../../drawers/unsaved'
import { Spinner } from '../../motion/marks'
import { PickField } from '../../pick/PickField'

/** A session whose worktree may be inspected. */
export interface DraftSource {
  id: string
  label: string
}

export interface RepoSetupDraftPort {
  sources: DraftSource[]
  run(sessionId: string, current: RepoSetup): Promise<RepoSetupDraftResult>
  cancel(): void
}

interface RepoSetupDraftProps {
  port: RepoSetupDraftPort
  /** The lists as they stand. */
  current: RepoSetup
  /** `base`: the lists that the draft was built on. */
  onApply(setup: RepoSetup, base: RepoSetup): void
  disabled?: boolean
}

/** Has an AI fill the lists. A draft that runs ends when this is left. */
export function RepoSetupDraft({ port, current, onApply, disabled = false }: RepoSetupDraftProps) {
  const [picked, setPicked] = useState<string | null>(null)
  const { running, done, error, run } = useDraft(port, onApply)
  const texts = t.settings.draft
  // The picked one may have gone meanwhile.
  const source = port.sources.find(({ id }) => id === picked) ?? port.sources[0]
  if (!source) {
    return (
      <section className="repo-setup-draft" data-repo-setup-draft="none">
        <h4>{texts.title}</h4>
        <p className="note">{texts.noSources}</p>
      </section>
    )
  }
  return (
    <section className="repo-setup-draft" data-repo-setup-draft="">
      <h4>{texts.title}</h4>
      <p className="note">{texts.hint}</p>
      <div className="repo-setup-draft-run">
        <div data-repo-setup-draft="source">
          <PickField
            name="draft-source"
            label={texts.source}
            value={source.label}
            placeholder=""
            candidates={query => matching(port.sources, query)}
            keyOf={({ id }) => id}
            labelOf={({ label }) => label}
            selectedKey={source.id}
            onPick={({ id }) => setPicked(id)}
            disabled={running || disabled}
          />
        </div>
        <button
          type="button"
          className="btn"
          disabled={running || disabled}
          data-repo-setup-draft="run"
          onClick={() => run(source.id, current)}
        >
          {running && <Spinner />}
          {running ? texts.running : texts.run}
        </button>
      </div>
      {error !== null && (
        <p className="failure" role="alert" data-repo-setup-draft="error">
          {error}
        </p>
      )}
      {done && (
        <div className="repo-setup-draft-notes" role="status" data-repo-setup-draft="done">
          <p>{isEmptyRepoSetup(done.setup) ? texts.nothing : texts.applied}</p>
          {done.notes.length > 0 && (
            <ul>
              {done.notes.map(note => (
                <li key={note} data-repo-setup-draft="note">
                  {note}
                </li>
              ))}
            </ul>
          )}
        </div>
      )}
    </section>
  )
}

type Drafted = Extract<RepoSetupDraftResult, { ok: true }>

function useDraft(port: RepoSetupDraftPort, onApply: RepoSetupDraftProps['onApply']) {
  const [running, setRunning] = useState(false)
  useUnsaved(running)
  const [done, setDone] = useState<Drafted | null>(null)
  const [error, setError] = useState<string | null>(null)
  const shown = useRef(false)
  const latest = useRef(onApply)
  useEffect(() => {
    latest.current = onApply
  })

  const { cancel } = port
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
      cancel()
    }
  }, [cancel])

  const run = async (sessionId: string, current: RepoSetup) => {
    setRunning(true)
    setError(null)
    setDone(null)
    const result = await port.run(sessionId, current).catch(error => refuse(messageOf(error)))
    if (!shown.current) return
    setRunning(false)
    if (!result.ok) return setError(result.reason)
    // What is in the lists already isn't lost to a draft without a line.
    if (!isEmptyRepoSetup(result.setup)) latest.current(result.setup, current)
    setDone(result)
  }
  return { running, done, error, run }
}

function matching(sources: DraftSource[], query: string): DraftSource[] {
  const typed = query.trim().toLowerCase()
  return sources.filter(({ label }) => label.toLowerCase().includes(typed))
}
