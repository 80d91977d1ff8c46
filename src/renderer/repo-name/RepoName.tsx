import './repo-name.css'

/** A repository where there may be no room for all of it: its owner gives way first. */
export function RepoName({ repo, className = '' }: { repo: string; className?: string }) {
  const slash = Math.max(0, repo.lastIndexOf('/'))
  return (
    <span className={`repo-name ${className}`.trim()} title={repo}>
      <span>{repo.slice(0, slash)}</span>
      <span>{repo.slice(slash)}</span>
    </span>
  )
}
