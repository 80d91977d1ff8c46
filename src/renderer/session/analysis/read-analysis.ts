import type { SessionEvent } from '../../../shared/session/events'
import { HarnessCount, type HarnessUsage } from '../../../shared/session/harness-usage'
import { type Prompt, toPrompts } from '../../../shared/session/prompts'
import { TokenCount, type TokenFlow } from '../../../shared/session/token-flow'
import type { Reading } from '../event-reader'

export interface Analysis {
  prompts: Prompt[]
  /** Its turns belong to the prompts, one to one. */
  tokens: TokenFlow
  usage: HarnessUsage
}

/** Each part is another object only when it has changed itself. */
export function beginAnalysis(): Reading<Analysis> {
  const tokens = new TokenCount()
  const usage = new HarnessCount()
  const echoes: SessionEvent[] = []
  let prompts: Prompt[] = []
  return {
    add(event) {
      tokens.add(event)
      usage.add(event)
      if (event.kind === 'user_echo') echoes.push(event)
    },
    result() {
      if (prompts.length < echoes.length) {
        prompts = [...prompts, ...toPrompts(echoes).slice(prompts.length)]
      }
      return { prompts, tokens: tokens.flow, usage: usage.usage }
    },
  }
}
