import type { ModelChoice } from '../../../src/shared/session/models'
import type { Scenes } from '../scene'
import { sessionScene } from '../session-scene'

const MODELS: ModelChoice[] = [
  ['default', 'Default (recommended)', 'opus-5-5'],
  ['opus', 'Opus 5.5', 'opus-5-5'],
  ['sonnet', 'Sonnet 5', 'sonnet-5'],
  ['sonnet[1m]', 'Sonnet 5 with a context of a million tokens', 'sonnet-5[1m]'],
  ['haiku', 'Haiku 4.5', 'haiku-4-5-20251001'],
].map(([value, label, resolved]) => ({
  value: String(value),
  label: String(label),
  resolved: String(resolved),
  description: '',
  disabled: value === 'sonnet[1m]',
  effortLevels: [],
}))

const card = { model: 'opus-5-5' }
const list = { models: MODELS, error: null }
const press = '.session-model'

export const scenes: Scenes = {
  panel: sessionScene(card, { listModels: list }, { press }),
  'long-title': sessionScene(
    { ...card, title: 'Explain the failing build of the payment service in one page, and mend it' },
    { listModels: list },
    { press },
  ),
  unreadable: sessionScene(
    card,
    { listModels: { models: [], error: 'The request timed out' } },
    { press },
  ),
  rests: sessionScene({ ...card, state: 'dormant' }, { cachedModels: MODELS }, { press }),
  'never-ran': sessionScene({ ...card, state: 'pending' }, {}, { press }),
}
