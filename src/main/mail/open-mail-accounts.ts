import { join } from 'node:path'
import type { Frame } from '../frame/port'
import type { OriginReader } from '../git/origin-reader'
import { toasts } from '../shell/toast-bus'
import { RepoKeyStore } from '../stores/repo-key-store'
import { type GoogleEndpoints, googleEndpoints } from './google-endpoints'
import { MailAccountBook } from './mail-account-book'
import { MailLedgerStore } from './mail-ledger-store'
import { createSecretsBox } from './secrets-box'

interface OpenMailAccounts {
  stateDir: string
  frame: Pick<Frame, 'secrets' | 'openAddress' | 'packaged'>
  originKeyOf: OriginReader
}

interface MailAccounts {
  book: MailAccountBook
  endpoints(): GoogleEndpoints
  init(): Promise<void>
}

/** The accounts on the files of the state folder, the keychain and Google. Call `init` next. */
export function openMailAccounts({ stateDir, frame, originKeyOf }: OpenMailAccounts): MailAccounts {
  const secrets = createSecretsBox(frame.secrets)
  const endpoints = () => googleEndpoints(process.env, frame.packaged)
  const book = new MailAccountBook({
    ledger: new MailLedgerStore(join(stateDir, 'mail-accounts.json')),
    repos: new RepoKeyStore(join(stateDir, 'repo-mail.json')),
    originKeyOf,
    secrets,
    endpoints,
    // A refused page must be told, which a repository's browser would not.
    open: url => frame.openAddress(url),
    warn: text => toasts.show(text),
  })
  return {
    book,
    endpoints,
    async init() {
      await book.init()
      // After each new signature, macOS asks the person for their login password here.
      if (book.list().length === 0) return
      // The first answer can take seconds, and the first command would wait for it.
      secrets.available().catch(error => console.warn('Could not ask the keychain', error))
    },
  }
}
