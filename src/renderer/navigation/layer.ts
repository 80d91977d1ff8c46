import type { Layer } from '../../shared/keymap'
import type { AppState } from '../store/app-state'
import { shownCard } from '../store/shown-card'

/** Whose keys work now. */
export function layerOf(state: AppState): Layer {
  return shownCard(state) ? 'focus' : 'overview'
}
