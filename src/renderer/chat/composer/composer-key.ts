import type { Menu } from './draft'

type ComposerKey = 'send' | 'leaveShell' | 'dropChip' | 'next' | 'previous' | 'pick' | 'closeMenu'

interface Now {
  menu: Menu['kind'] | null
  shell: boolean
  hasChips: boolean
  /** The caret stands before the first character, and nothing is selected. */
  atStart: boolean
}

/** What a key does in the box; null leaves it to the box and to the screen around it. */
export function composerKey(
  { key, metaKey, ctrlKey }: Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey'>,
  { menu, shell, hasChips, atStart }: Now,
): ComposerKey | null {
  if (key === 'Enter' && (metaKey || ctrlKey)) return 'send'
  if (key === 'Backspace' && atStart && !metaKey) {
    if (shell) return 'leaveShell'
    if (hasChips) return 'dropChip'
  }
  if (menu === null) return null
  switch (key) {
    case 'ArrowDown':
      return 'next'
    case 'ArrowUp':
      return 'previous'
    case 'Enter':
      return 'pick'
    case 'Tab':
      return menu === 'slash' ? 'pick' : null
    case 'Escape':
      return 'closeMenu'
    default:
      return null
  }
}
