export interface GithubRepo {
  owner: string
  repo: string
}

export interface GithubLink extends GithubRepo {
  number: number
  kind: 'pr' | 'issue'
  /** The comment or review that the address points at. */
  commentId: string | null
}

const HOSTS = ['github.com', 'www.github.com']
const ITEM_PATH = /^\/([^/]+)\/([^/]+)\/(pull|issues)\/([1-9][0-9]*)(?:\/|$)/
const COMMENT = /^(?:discussion_r|issuecomment-|pullrequestreview-)[0-9]+$/

/** The pull request or issue behind a web address. Its names are unchecked: see `isGithubName`. */
export function parseGithubLink(address: string): GithubLink | null {
  let url: URL
  try {
    url = new URL(address)
  } catch {
    return null
  }
  if (url.protocol !== 'https:' && url.protocol !== 'http:') return null
  if (!HOSTS.includes(url.host)) return null
  const match = ITEM_PATH.exec(url.pathname)
  if (!match) return null
  const [, owner = '', repo = '', kind, number] = match
  const fragment = url.hash.slice(1)
  return {
    owner,
    repo,
    number: Number(number),
    kind: kind === 'pull' ? 'pr' : 'issue',
    commentId: COMMENT.test(fragment) ? fragment : null,
  }
}

/** Whether a name may stand in an argument list or a path: no option, no way out of a folder. */
export function isGithubName(text: string | null | undefined): text is string {
  return (
    typeof text === 'string' &&
    /^[A-Za-z0-9_.][A-Za-z0-9_.-]*$/.test(text) &&
    text !== '.' &&
    text !== '..'
  )
}

/** Whether it can name a pull request or issue. Anybody may have written the link that it came from. */
export function isGithubRef({ owner, repo, number }: GithubRepo & { number: number }): boolean {
  return isGithubName(owner) && isGithubName(repo) && Number.isSafeInteger(number) && number > 0
}

export function repoKeyOf(ref: GithubRepo): string {
  return `${ref.owner}/${ref.repo}`
}

/** Serves for pull requests too: GitHub forwards such an address to them. */
export function githubIssueUrl(owner: string, repo: string, number: number): string {
  return `https://github.com/${owner}/${repo}/issues/${number}`
}

export function githubPrUrl(owner: string, repo: string, number: number): string {
  return `https://github.com/${owner}/${repo}/pull/${number}`
}
