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
  | 'memos'

export function absentBooks(): Omit<FeatureBooks, Built> {
  return {
    rebuild: { applies: () => false, noteEvent: nothing, onTurnEnded: nothing, forget: nothing },
  }
}
