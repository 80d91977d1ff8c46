import './option-key.css'

/** Options that a key chooses. */
const KEYS = 9

/** The digit that chooses an option, shown while the card hears it. */
export function OptionKey({ at }: { at: number }) {
  return at < KEYS && <kbd className="option-key">{at + 1}</kbd>
}
