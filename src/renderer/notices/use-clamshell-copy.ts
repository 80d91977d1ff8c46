import { useState } from 'react'
import { t } from '../../shared/i18n'

/** Copies what keeps the Mac awake with its lid closed: the user has to run it in a terminal. */
export function useClamshellCopy(command: string): { label: string; copy(): void } {
  const [copied, setCopied] = useState(false)
  return {
    label: copied ? t.overview.clamshellCopied : t.overview.clamshellCopy,
    copy() {
      navigator.clipboard.writeText(command).then(
        () => setCopied(true),
        () => setCopied(false),
      )
    },
  }
}
