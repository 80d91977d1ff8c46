import type { AccountBook } from '../accounts/account-book'
import type { Frame } from '../frame/port'
import type { DigestEngine } from '../side-runs/digest-engine'
import type { RepoInstructionsBook } from './repo-instructions-book'

interface Helpers {
  frame: Pick<Frame, 'onQuit' | 'holdEnd'>
  accounts: Pick<AccountBook, 'payerOf'>
  engine: Pick<DigestEngine, 'organizeInstructions'>
  defaultModel(): string | null
}

/** Goes on beside everything else. What the end of the application cuts off comes at the next start. */
export function startTidying(
  instructions: RepoInstructionsBook,
  { frame, accounts, engine, defaultModel }: Helpers,
): void {
  const ending = new AbortController()
  frame.onQuit(() => ending.abort())
  const tidied = instructions.organizeAll(async (key, prompt) => {
    const payer = accounts.payerOf(key)
    if (payer.ok) {
      const terms = { env: payer.env, defaultModel: defaultModel(), signal: ending.signal }
      return engine.organizeInstructions(prompt, terms)
    }
    console.warn(`The instructions of ${key} are tidied at another start: ${payer.reason}`)
    return null
  }, ending.signal)
  frame.holdEnd(() => Promise.all([tidied, instructions.settled()]))
}
