import './instructions.css'
import type { ReactNode } from 'react'
import { t } from '../../../shared/i18n'
import {
  type InstructionsHistoryEntry,
  PREMISE_RULE,
  type RepoInstructionsView,
} from '../../../shared/instructions/repo-instructions'
import { Markdown } from '../../markdown/Markdown'
import { Spinner } from '../../motion/marks'
import { Chars } from './Chars'
import { HistoryRow } from './HistoryRow'
import { RuleRow } from './RuleRow'
import { type Answer, useAnswer } from './use-answer'

/** What is written for the sessions of a repository, and who changed it. Sessions write it. */
export function RepoInstructionsPage({ repoPath }: { repoPath: string }) {
  // Nothing that is open or on its way belongs to another repository.
  return <OfRepo key={repoPath} repoPath={repoPath} />
}

function OfRepo({ repoPath }: { repoPath: string }) {
  const view = useAnswer(() => window.quorl.repoInstructions(repoPath))
  const history = useAnswer(() => window.quorl.repoInstructionsHistory(repoPath))
  if (view.kind === 'waiting') return <Spinner />
  if (view.kind === 'failed') return <p className="failure">{view.reason}</p>
  if (view.value.key === null) {
    return (
      <p className="failure" data-repo-instructions="no-origin">
        {t.instructions.noOrigin}
      </p>
    )
  }
  return <Page repoPath={repoPath} view={view.value} history={history} />
}

interface PageProps {
  repoPath: string
  view: RepoInstructionsView
  history: Answer<InstructionsHistoryEntry[]>
}

function Page({ repoPath, view, history }: PageProps) {
  const texts = t.instructions
  const { blocked, claudeMd } = view
  const premise = view.rules.find(({ name }) => name === PREMISE_RULE)
  const rules = view.rules.filter(rule => rule !== premise)
  return (
    <div className="instructions" data-repo-path={repoPath}>
      {blocked.map(box => (
        <p key={box} className="failure" data-repo-instructions="blocked">
          {texts.blocked(box)}
        </p>
      ))}
      <div className="instructions-about">
        {/* biome-ignore lint/a11y/useSemanticElements: nothing is filled in here */}
        <div
          className="instructions-map"
          role="group"
          aria-label={texts.map.label}
          data-instructions="map"
        >
          <MapCell title={texts.claudeMd} lines={texts.map.claudeMd} />
          <MapCell title={texts.rules} lines={texts.map.rules} />
        </div>
        <p className="note" data-instructions="how">
          {texts.map.how}
        </p>
      </div>

      {premise && (
        <Section
          name="premise"
          title={texts.premise}
          size={<Chars text={premise.body} />}
          note={texts.premiseNote}
        >
          <div className="instructions-text" data-repo-instructions="premise">
            <Markdown text={premise.body} compact />
          </div>
        </Section>
      )}

      <Section
        name="claude-md"
        title={texts.claudeMd}
        size={claudeMd !== '' && <Chars text={claudeMd} />}
      >
        {claudeMd === '' ? (
          <p className="muted">{texts.noClaudeMd}</p>
        ) : (
          <div className="instructions-text" data-repo-instructions="claude-md">
            <Markdown text={claudeMd} compact />
          </div>
        )}
      </Section>

      <Section
        name="rules"
        title={texts.rules}
        size={
          <>
            <span>{texts.count(rules.length)}</span>
            {rules.length > 0 && <Chars text={rules.map(({ body }) => body).join('')} />}
          </>
        }
      >
        {rules.length === 0 ? (
          <p className="muted">{texts.noRules}</p>
        ) : (
          <ul className="instructions-list">
            {rules.map(rule => (
              <RuleRow key={rule.name} rule={rule} />
            ))}
          </ul>
        )}
      </Section>

      <History repoPath={repoPath} history={history} />
      <p className="note">{texts.alsoApplies}</p>
    </div>
  )
}

function MapCell({ title, lines }: { title: string; lines: { what: string; when: string } }) {
  return (
    <div>
      <b>{title}</b>
      <p>{lines.what}</p>
      <p className="note">{lines.when}</p>
    </div>
  )
}

function History({ repoPath, history }: Pick<PageProps, 'repoPath' | 'history'>) {
  const texts = t.instructions
  const entries = history.kind === 'here' ? history.value : []
  return (
    <Section
      name="history"
      title={texts.history}
      size={history.kind !== 'waiting' && <span>{texts.count(entries.length)}</span>}
      note={texts.historyNote}
    >
      {history.kind === 'waiting' ? (
        <Spinner />
      ) : entries.length === 0 ? (
        <p className="muted">{texts.noHistory}</p>
      ) : (
        <ul className="instructions-list" data-instructions-history="">
          {entries.map(entry => (
            <HistoryRow key={entry.rev} entry={entry} repoPath={repoPath} />
          ))}
        </ul>
      )}
    </Section>
  )
}

interface SectionProps {
  name: 'premise' | 'claude-md' | 'rules' | 'history'
  title: string
  /** How many and how much: all of it is read at every turn. */
  size: ReactNode
  note?: string
  children: ReactNode
}

function Section({ name, title, size, note, children }: SectionProps) {
  return (
    <section className="instructions-section" data-instructions-section={name}>
      <header>
        <h2>{title}</h2>
        <span className="instructions-size figures">{size}</span>
      </header>
      {note && <p className="note">{note}</p>}
      {children}
    </section>
  )
}
