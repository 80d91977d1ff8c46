export interface SwitchProps {
  on: boolean
  onChange(on: boolean): void
  disabled?: boolean
}

interface Look {
  className?: string
  name: string
  title?: string
  /** Its name stands beside it already. */
  bare?: boolean
}

/** Says by `aria-pressed` which way it stands, and keeps no state of its own. */
export function Switch({
  on,
  onChange,
  disabled = false,
  className = '',
  name,
  title,
  bare = false,
  ...handle
}: SwitchProps & Look & { [handle: `data-${string}`]: string }) {
  return (
    <button
      type="button"
      className={`switch ${className}`}
      aria-pressed={on}
      aria-label={bare ? name : undefined}
      title={title}
      disabled={disabled}
      onClick={() => onChange(!on)}
      {...handle}
    >
      <span className="switch-track" aria-hidden="true">
        <span className="switch-knob" />
      </span>
      {!bare && name}
    </button>
  )
}
