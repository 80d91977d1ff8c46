import { type Ref, useEffect, useState } from 'react'
import { t } from '../../shared/i18n'
import type { RepoEntry, RepoList } from '../../shared/repos'
import { messageOf } from '../../shared/result'
import { filterRepos } from './match-query'
import { PickField } from './PickField'

export interface RepoFieldProps {
  value: RepoEntry | null
  onChange(repo: RepoEntry): void
  onSubmit?(repo: RepoEntry): void
  disabled?: boolean
  initialQuery?: string
  initialOpen?: boolean
  inputRef?: Ref<HTMLInputElement>
}

/** Chooses a repository: one that was found on this Mac, or any by its absolute path. */
export function RepoField({ value, onChange, initialOpen = true, ...rest }: RepoFieldProps) {
  const [list, setList] = useState<RepoList | null>(null)
  const texts = t.overview.picker

  useEffect(() => {
    window.quorl.listRepos().then(setList, (error: unknown) => {
      setList({ entries: [], notice: messageOf(error) })
    })
  }, [])

  return (
    <PickField
      {...rest}
      name="repo"
      label={t.common.repo}
      value={value?.label}
      placeholder={texts.repoPlaceholder}
      initialOpen={initialOpen}
      candidates={query => repoRows(list?.entries ?? [], query)}
      keyOf={repo => repo.path}
      labelOf={repo => repo.label}
      selectedKey={value?.path ?? null}
      onPick={onChange}
      loading={list === null}
      loadingText={texts.repoLoading}
      note={
        list?.notice && (
          <p className="note" data-picker-notice="">
            {list.notice}
          </p>
        )
      }
      emptyText={query => (list?.entries.length === 0 ? texts.repoNone : texts.repoNoMatch(query))}
    />
  )
}

/** A repository beyond the reach of the search is a row like any other, once its path is typed. */
export function repoRows(entries: RepoEntry[], query: string): RepoEntry[] {
  const typed = query.trim()
  if (!typed.startsWith('/')) return filterRepos(entries, query)
  // A shell completes folders with a slash, and that would be another repository than without.
  return [{ label: typed, path: typed.replace(/(?<=.)\/+$/, '') }]
}
