import { useEffect, useRef } from 'react'
import type { PrTab } from '../../shared/github/first-tab'
import type { PrView } from '../../shared/github/github-view'
import { t } from '../../shared/i18n'
import { offeredTabs } from './pr-tabs'

interface PrTabsProps {
  view: PrView
  tab: PrTab
  onPick(tab: PrTab): void
}

export function PrTabs({ view, tab, onPick }: PrTabsProps) {
  const { tabs, issueTab, name } = t.github
  const row = useRef<HTMLDivElement>(null)
  // Half of a small window may not have room for all.
  // biome-ignore lint/correctness/useExhaustiveDependencies: at each change of the tab
  useEffect(() => {
    row.current
      ?.querySelector('[aria-selected="true"]')
      ?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [tab])
  return (
    <div className="tabs" role="tablist" aria-label={name} ref={row}>
      {offeredTabs(view).map(one => (
        <button
          key={one}
          type="button"
          role="tab"
          className="tab"
          aria-selected={one === tab}
          data-github-tab={one}
          onClick={() => onPick(one)}
        >
          {one === 'issue' ? issueTab(view.issues.map(({ number }) => number)) : tabs[one]}
          <TabCount view={view} tab={one} />
        </button>
      ))}
    </div>
  )
}

/** Coloured when somebody has to do something about it. */
function TabCount({ view, tab }: { view: PrView; tab: PrTab }) {
  if (tab === 'changes') return <span className="faint"> {view.changedFiles}</span>
  const open = { todo: view.todo.length, comments: view.unresolved }[tab as string] ?? 0
  return open > 0 && <span className="hold"> {open}</span>
}
