import { useEffect, useEffectEvent } from 'react'
import { BrowserChoices } from './BrowserChoices'
import { ChoiceError, Unread } from './page-parts'
import type { RepoPageProps } from './use-repo-pages'

export function BrowserPage({ pages: { browser, readAgain } }: RepoPageProps) {
  const { stored, picked, error, pick, forget } = browser
  // A profile that was made in the browser a moment ago is among the choices.
  const enter = useEffectEvent(() => {
    forget()
    readAgain('browser')
  })
  useEffect(() => enter(), [])
  if (!stored) return <Unread setting="browser" />
  return (
    <>
      <BrowserChoices
        status={picked === undefined ? stored : { ...stored, account: picked }}
        onPick={pick}
      />
      <ChoiceError error={error} data-repo-browser="error" />
    </>
  )
}
