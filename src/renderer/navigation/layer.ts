import type { Layer } from '../../shared/keymap'
import type { AppState } from '../store/app-state'
import { shownCard } from '../store/shown-card'

/** Whose keys work now. */
export function layerOf(state: AppState): Layer {
  const inFocus = shownCard(state) !== null
  if (state.nextUi) return inFocus ? 'inside' : 'rooms'
  return inFocus ? 'focus' : 'overview'
}
