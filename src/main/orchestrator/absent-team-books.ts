import { t } from '../../shared/i18n'
import type { AfterInHub, PrWatchesInHub } from '../team/ports'

// What the hub of teams hears from books that aren't built yet. No team can be started without them.

const nothing = () => {}
const later = async () => {}
const refused = () => ({ ok: false as const, text: t.session.startFailedPlain })
const refusal = async () => ({ ok: false as const, refusal: t.session.startFailedPlain })

export function absentTeamBooks() {
  const after: AfterInHub = {
    ...{ wait: refused, resolve: refusal, waiting: () => 0, lookAgain: nothing, dispose: nothing },
  }
  const prWatches: PrWatchesInHub = {
    ...{ watch: nothing, restore: later, closeTeam: nothing, dispose: nothing },
  }
  return { after, prWatches }
}
