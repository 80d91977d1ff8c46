import type { AccountBook } from '../accounts/account-book'
import { accountEnv } from '../accounts/account-env'
import type { Frame } from '../frame/port'
import type { DigestEngine } from '../side-runs/digest-engine'
import type { RepoInstructionsBook } from './repo-instructions-book'

interface Helpers {
  frame: Pick<Frame, 'onQuit' | 'holdEnd'>
  accounts: Pick<AccountBook, 'forKey'>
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
  const tidied = instructions.organizeAll(
    (key, prompt) =>
      engine.organizeInstructions(prompt, {
        env: accountEnv(accounts.forKey(key)),
        defaultModel: defaultModel(),
        signal: ending.signal,
      }),
    ending.signal,
  )
  frame.holdEnd(() => Promise.all([tidied, instructions.settled()]))
}
