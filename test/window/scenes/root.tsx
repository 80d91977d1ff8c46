import { App } from '../../../src/renderer/App'
import { sampleCards } from '../cards'
import type { Scenes } from '../scene'

export const scenes: Scenes = {
  app: { answers: { listSessions: sampleCards }, draw: () => <App /> },
}
