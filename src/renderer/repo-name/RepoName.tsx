import './repo-name.css'

/**
 * A repository where there may be no room for all of it: its owner gives way first, and goes whole
 * before too little of it is left to know it by.
 */
export function RepoName({ repo, className = '' }: { repo: string; className?: string }) {
  const slash = repo.lastIndexOf('/')
  return (
    <span className={`repo-name ${className}`.trim()} title={repo}>
      {slash > 0 && (
        <span>
          <span>{repo.slice(0, slash)}</span>/
        </span>
      )}
      <span>{repo.slice(slash + 1)}</span>
    </span>
  )
}
