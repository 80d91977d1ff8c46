/** A row of the model list, as `claude` offers it. */
export interface ModelChoice {
  /** What `claude` is told to switch to; often an alias. */
  value: string
  /** The full model id without "claude-", like the card's `model`. */
  resolved: string
  label: string
  description: string
  disabled: boolean
  effortLevels: string[]
}

export interface ModelList {
  models: ModelChoice[]
  error: string | null
}

/** What the running process says it works with; only what it told. */
export interface AppliedSettings {
  model?: string
  effort?: string
  advisor?: string
}

/** The answer of a request that only a running process can fulfil. */
export interface ControlResult {
  ok: boolean
  error: string | null
}

const MODEL_ID =
  /^(?<family>opus|sonnet|haiku|fable)-(?<version>\d+(?:-\d{1,2})?)(?:-\d{8})?(?<more>\[[^\]]*\])?$/

/** "Opus 5.5" for "opus-5-5"; an id of another form stays as it is. */
export function modelDisplayName(model: string): string {
  const parts = MODEL_ID.exec(model)?.groups
  if (!parts) return model
  const { family = '', version = '', more } = parts
  const name = `${family.charAt(0).toUpperCase()}${family.slice(1)} ${version.replace('-', '.')}`
  return more ? `${name} ${more}` : name
}
