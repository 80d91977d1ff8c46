import type { ReactNode } from 'react'
import { Monogram } from '../../accounts/marks'

interface ChoiceListProps {
  label: string
  children: ReactNode
}

/** One out of a list that is read at a glance, and saved as soon as it is pressed. */
export function ChoiceList({ label, children }: ChoiceListProps) {
  return (
    <div className="repo-choices" role="radiogroup" aria-label={label}>
      {children}
    </div>
  )
}

interface ChoiceRowProps {
  label: string
  detail: string
  /** What stands for it, where it isn't its label. */
  monogram?: string
  checked: boolean
  disabled?: boolean
  /** Why it can't be used as it is. */
  warning?: ReactNode
  /** In place of the label and the detail. */
  children?: ReactNode
  onPress(): void
  [handle: `data-${string}`]: string
}

export function ChoiceRow(props: ChoiceRowProps) {
  const { label, detail, monogram = label, checked, disabled, warning, children } = props
  const { onPress, ...rest } = props
  const handles = Object.entries(rest).filter(([name]) => name.startsWith('data-'))
  return (
    // biome-ignore lint/a11y/useSemanticElements: arrow keys would choose, and save, each on their way
    <button
      type="button"
      role="radio"
      className="repo-choice"
      aria-checked={checked}
      disabled={disabled}
      onClick={onPress}
      {...Object.fromEntries(handles)}
    >
      {children || (
        <>
          <Monogram label={monogram} />
          <span className="repo-choice-name">
            <span className="clip" title={label}>
              {label}
            </span>
            {warning}
          </span>
          <span className="repo-choice-detail clip" title={detail}>
            {detail}
          </span>
        </>
      )}
    </button>
  )
}
