import type { QuorlApi } from '../../shared/api-spec'
import { type GithubLink, githubIssueUrl } from '../../shared/github/links'
import { messageOf, refuse } from '../../shared/result'
import type { Notify } from '../toast/Toasts'

interface Ways {
  /** Shows it in the window; null when the user wants it in the browser. */
  read: ((target: GithubLink) => void) | null
  open(url: string, repoPath: string | null): void
  notify: Notify
}

/** "#12" in a conversation: a number of the session's own repository, on GitHub. */
export async function openReference(
  api: Pick<QuorlApi, 'githubRef'>,
  number: number,
  repoPath: string | null,
  { read, open, notify }: Ways,
): Promise<void> {
  if (!repoPath) return
  const ref = await api.githubRef(repoPath).catch(error => refuse(messageOf(error)))
  if (!ref.ok) return notify('error', ref.reason)
  const { owner, repo } = ref
  // Whether it is a pull request is only known once it has been read.
  if (read) read({ owner, repo, number, kind: 'issue', commentId: null })
  else open(githubIssueUrl(owner, repo, number), repoPath)
}
