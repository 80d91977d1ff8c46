import './session-remove.css'

/** What a question before a removal is about. */
export function RemoveTarget({ name, repo }: { name: string; repo: string }) {
  return (
    <p className="remove-target" data-remove="target">
      <b>{name}</b> <span className="muted">{repo}</span>
    </p>
  )
}
