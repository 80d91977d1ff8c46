import { GithubChoices } from './GithubChoices'
import { GithubLogin } from './GithubLogin'
import { ChoiceError, Unread } from './page-parts'
import type { RepoPageProps } from './use-repo-pages'

export function GithubPage({ pages: { github, githubLogin } }: RepoPageProps) {
  const { stored, picked, error, pick } = github
  if (!stored) return <Unread setting="github" />
  const { key, reason, user, lost, accounts, listError } = stored
  if (key === null) {
    return (
      <p className="note" data-repo-github="blocked">
        {reason}
      </p>
    )
  }
  // Without a list nobody knows who is missing.
  const isMissing = listError === null && !accounts.some(account => account.user === user)
  return (
    <>
      <ChoiceError error={lost} data-repo-github="lost" />
      <ChoiceError error={listError} data-repo-github="list-error" />
      <GithubChoices
        accounts={accounts}
        selected={picked ?? user ?? (lost === null ? '' : null)}
        onPick={pick}
        missing={isMissing ? user : null}
      />
      <ChoiceError error={error} data-repo-github="error" />
      <GithubLogin {...githubLogin} />
    </>
  )
}
