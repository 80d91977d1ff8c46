import { useEffect, useState } from 'react'
import { t } from '../../shared/i18n'
import { onOneLine } from '../../shared/outside-text'
import type { BranchList } from '../../shared/repos'
import { filterBranches } from './match-query'
import { PickField } from './PickField'

interface BranchFieldProps {
  /** Null while no repository is chosen. */
  repoPath: string | null
  /** Null for the repository's default branch, whatever it is when the session starts. */
  value: string | null
  onChange(branch: string | null): void
  onSubmit?(branch: string | null): void
  disabled?: boolean
}

/** Chooses the branch that a new session starts from. */
export function BranchField(props: BranchFieldProps) {
  // Another repository starts over, and answers for the one before reach nobody.
  return <BranchesOfOne key={props.repoPath} {...props} />
}

function BranchesOfOne({ repoPath, value, onChange, onSubmit, disabled }: BranchFieldProps) {
  const [defaultName, setDefaultName] = useState<string | null>(null)
  /** Asks `origin`, which takes a second: only once the user opens the list, and only once. */
  const [branches, setBranches] = useState<BranchList | 'reading' | null>(null)
  const list = branches === 'reading' ? null : branches
  const texts = t.overview.picker

  useEffect(() => {
    if (repoPath === null) return
    window.quorl.defaultBranch(repoPath).then(setDefaultName, () => {})
  }, [repoPath])

  const read = () => {
    if (repoPath === null || branches !== null) return
    setBranches('reading')
    window.quorl.listBranches(repoPath).then(setBranches, () => {
      setBranches({ branches: [], stale: true })
    })
  }

  const shown = value ?? defaultName ?? unknownLabel()
  const defaultLabel = defaultName === null ? unknownLabel() : texts.defaultBranch(defaultName)
  return (
    <PickField
      name="branch"
      label={t.common.baseBranch}
      value={shown}
      placeholder={shown}
      candidates={query => branchRows(list?.branches ?? [], query, defaultLabel)}
      keyOf={row => row.label}
      labelOf={row => row.label}
      selectedKey={value ?? defaultLabel}
      onOpen={read}
      onPick={row => onChange(row.branch)}
      onSubmit={row => onSubmit?.(row.branch)}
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
  )
}

/** Stands for the default branch until its name is read. */
function unknownLabel(): string {
  return t.overview.picker.defaultUnknown
}

interface BranchRow {
  label: string
  branch: string | null
}

/** Whoever types looks for another branch: the default would only take the first place. */
export function branchRows(names: string[], query: string, defaultLabel: string): BranchRow[] {
  const rows = filterBranches(names, query).map(name => ({ label: onOneLine(name), branch: name }))
  return query.trim() === '' ? [{ label: defaultLabel, branch: null }, ...rows] : rows
}
