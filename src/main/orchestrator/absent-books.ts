import type { FeatureBooks } from './feature-books'

// What the hub hears from features that aren't built yet. Nobody here says that something was done.

const nothing = () => {}

type Built =
  | 'digest'
  | 'catchups'
  | 'briefs'
  | 'runs'
  | 'concierge'
  | 'ciWatch'
  | 'overlap'
  | 'remote'
  | 'teams'
  | 'compose'
  | 'inFlightOf'
  | 'mailSends'
  | 'workStatus'

export function absentBooks(): Omit<FeatureBooks, Built> {
  return {
    memos: {
      open: () => [],
      noteHuman: nothing,
      moveOpen: nothing,
      skipNextHuman: nothing,
      cancelSkip: nothing,
      forget: async () => {},
    },
    rebuild: { applies: () => false, noteEvent: nothing, onTurnEnded: nothing, forget: nothing },
  }
}
