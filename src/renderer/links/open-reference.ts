import type { QuorlApi } from '../../shared/api-spec'
import { githubIssueUrl } from '../../shared/github/links'
import { messageOf, refuse } from '../../shared/result'
import type { Notify } from '../toast/Toasts'

/** "#12" in a conversation: a number of the session's own repository, on GitHub. */
export async function openReference(
  api: Pick<QuorlApi, 'githubRef'>,
  number: number,
  repoPath: string | null,
  open: (url: string, repoPath: string | null) => void,
  notify: Notify,
): Promise<void> {
  if (!repoPath) return
  const repo = await api.githubRef(repoPath).catch(error => refuse(messageOf(error)))
  if (repo.ok) open(githubIssueUrl(repo.owner, repo.repo, number), repoPath)
  else notify('error', repo.reason)
}
