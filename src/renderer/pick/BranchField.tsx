import { useEffect, useMemo, useState } from 'react'
import { branchOf } from '../../shared/git/branches'
import { t } from '../../shared/i18n'
import { onOneLine } from '../../shared/outside-text'
import type { BranchList, UnpushedBase } from '../../shared/repos'
import type { CardData } from '../../shared/session/card'
import { sessionHeading } from '../../shared/session/heading'
import type { BaseOptions } from '../../shared/session/launch'
import { useStore } from '../store/use-store'
import { filterBranches } from './match-query'
import { PickField } from './PickField'

interface BranchFieldProps {
  /** Null while no repository is chosen. */
  repoPath: string | null
  /** Empty for the repository's default branch, whatever it is when the session starts. */
  value: BaseOptions
  onChange(base: BaseOptions): void
  onSubmit?(base: BaseOptions): void
  disabled?: boolean
}

/** Chooses the branch that a new session starts from. */
export function BranchField(props: BranchFieldProps) {
  // Another repository starts over, and answers for the one before reach nobody.
  return <BranchesOfOne key={props.repoPath} {...props} />
}

function BranchesOfOne({ repoPath, value, onChange, onSubmit, disabled }: BranchFieldProps) {
  const [defaultName, setDefaultName] = useState<string | null>(null)
  const [unpushed, setUnpushed] = useState<UnpushedBase[]>([])
  /** Asks `origin`, which takes a second: only once the user opens the list, and only once. */
  const [branches, setBranches] = useState<BranchList | 'reading' | null>(null)
  const list = branches === 'reading' ? null : branches
  const cards = useStore(state => state.cards)
  const titles = useMemo(() => titlesOf(cards ?? [], repoPath), [cards, repoPath])
  const texts = t.overview.picker

  useEffect(() => {
    if (repoPath === null) return
    window.quorl.defaultBranch(repoPath).then(setDefaultName, () => {})
    window.quorl.unpushedBases(repoPath).then(setUnpushed, () => {})
  }, [repoPath])

  const read = () => {
    if (repoPath === null || branches !== null) return
    setBranches('reading')
    window.quorl.listBranches(repoPath).then(setBranches, () => {
      setBranches({ branches: [], stale: true })
    })
  }

  const { baseBranch, localBase } = value
  const begun = unpushed.find(({ branch, isDefault }) =>
    baseBranch === undefined ? isDefault : branch === baseBranch,
  )
  const defaultLabel =
    defaultName === null ? texts.defaultUnknown : texts.defaultBranch(defaultName)
  const shown =
    begun && localBase ? labelOf(begun) : (baseBranch ?? defaultName ?? texts.defaultUnknown)
  return (
    <div className="branch-field">
      <PickField
        name="branch"
        takesTyped
        label={t.common.baseBranch}
        value={shown}
        placeholder={shown}
        candidates={query =>
          branchRows(list?.branches ?? [], query, defaultLabel, { unpushed, titles })
        }
        keyOf={row => row.label}
        labelOf={row => row.label}
        renderRow={({ label, session }) => (
          <>
            <span>{label}</span>
            {session && <span className="muted">{session}</span>}
          </>
        )}
        selectedKey={baseBranch === undefined ? defaultLabel : shown}
        onOpen={read}
        onPick={row => onChange(row.base)}
        onSubmit={row => onSubmit?.(row.base)}
        loading={branches === 'reading'}
        loadingText={texts.branchLoading}
        emptyText={texts.branchNoMatch}
        note={
          list?.stale && (
            <p className="note" data-branch="stale">
              {list.branches.length === 0 ? texts.branchUnreadable : texts.branchStale}
            </p>
          )
        }
        disabled={disabled || repoPath === null}
      />
      {begun && !localBase && (
        <p className="note" data-branch="unpushed">
          {texts.baseLacks(onOneLine(begun.branch), begun.commits)}{' '}
          <button
            type="button"
            className="link"
            disabled={disabled}
            onClick={event => {
              // The line goes, and the keys of the dialog with it.
              event.currentTarget.closest('.branch-field')?.querySelector('button')?.focus()
              onChange(localOf(begun))
            }}
          >
            {texts.baseTakes}
          </button>
        </p>
      )}
    </div>
  )
}

interface BranchRow {
  label: string
  base: BaseOptions
  /** The title of the session that works on it. */
  session?: string
}

/** Their names only tell when the sessions began. */
function titlesOf(cards: CardData[], repoPath: string | null): Map<string, string> {
  const own = cards.filter(card => card.repoPath === repoPath)
  return new Map(
    own.map(({ name, title, firstRequest }) => [
      branchOf(name),
      sessionHeading(title, firstRequest),
    ]),
  )
}

/** Whoever types looks for another branch: the default would only take the first place. */
export function branchRows(
  names: string[],
  query: string,
  defaultLabel: string,
  { unpushed = [], titles }: { unpushed?: UnpushedBase[]; titles?: Map<string, string> } = {},
): BranchRow[] {
  const rowsOf = (name: string) => {
    const local = unpushed.filter(({ branch }) => branch === name)
    return [
      { label: onOneLine(name), base: { baseBranch: name }, session: titles?.get(name) },
      ...local.map(each => ({ label: labelOf(each), base: localOf(each) })),
    ]
  }
  const rows = filterBranches(names, query, titles).flatMap(rowsOf)
  if (query.trim() !== '') return rows
  // Beside the default itself, and there before `origin` has answered.
  const own = unpushed.filter(({ isDefault }) => isDefault)
  const first = own.map(each => ({ label: labelOf(each), base: localOf(each) }))
  const rest = rows.filter(({ label }) => first.every(row => row.label !== label))
  return [{ label: defaultLabel, base: {} }, ...first, ...rest]
}

function labelOf({ branch, commits }: UnpushedBase): string {
  return t.overview.picker.localBase(onOneLine(branch), commits)
}

function localOf({ branch }: UnpushedBase): BaseOptions {
  return { baseBranch: branch, localBase: true }
}
