interface SegmentsProps<Value> {
  label: string
  /** Undefined while it isn't known. */
  value: Value | undefined
  choices: { value: Value; text: string; handle: { [name: `data-${string}`]: string } }[]
  onPick(value: Value): void
  handle?: { [name: `data-${string}`]: string }
}

/**
 * One out of a few, side by side. Buttons, because arrow keys would choose everything on their way, and
 * a choice counts at once.
 */
export function Segments<Value>(props: SegmentsProps<Value>) {
  const { label, value, choices, onPick, handle } = props
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as one row
    <div className="segments" role="group" aria-label={label} {...handle}>
      {choices.map(choice => (
        <button
          key={choice.text}
          type="button"
          aria-pressed={choice.value === value}
          onClick={() => onPick(choice.value)}
          {...choice.handle}
        >
          {choice.text}
        </button>
      ))}
    </div>
  )
}
