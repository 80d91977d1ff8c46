import { MAIL_STATES, type MailLevel, type MailState } from '../../shared/mail/mail-accounts'
import { isMailLevel } from '../../shared/mail/mail-levels'
import { asRecord, isOneOf, textOrNull } from '../../shared/read'
import { JsonFile, listUnder } from '../stores/json-file'

export interface StoredMailAccount {
  id: string
  email: string
  level: MailLevel
  clientId: string
  sealedSecret: string
  sealedRefresh: string
  state: MailState
}

export interface MailLedger {
  /** One of the accounts, or null. */
  defaultId: string | null
  accounts: StoredMailAccount[]
}

/** `mail-accounts.json`. What it holds in memory is what the file holds. */
export class MailLedgerStore {
  private readonly file: JsonFile
  private ledger: MailLedger = { defaultId: null, accounts: [] }

  constructor(path: string) {
    this.file = new JsonFile(path, 0o600)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    const accounts = listUnder(value, 'accounts').filter(isStored)
    const chosen = textOrNull(asRecord(value).defaultId)
    const defaultId = accounts.some(({ id }) => id === chosen) ? chosen : null
    this.ledger = { defaultId, accounts }
  }

  get current(): MailLedger {
    return this.ledger
  }

  get(id: string | null): StoredMailAccount | undefined {
    return this.ledger.accounts.find(account => account.id === id)
  }

  /** `change` is asked at its turn, so that it builds on the changes before it. */
  change(change: (ledger: MailLedger) => MailLedger): Promise<void> {
    return this.file.queue(async () => {
      const next = change(this.ledger)
      if (next === this.ledger) return
      await this.file.replace(JSON.stringify(next, null, 2))
      this.ledger = next
    })
  }
}

const TEXTS = ['id', 'email', 'clientId', 'sealedSecret', 'sealedRefresh']

function isStored(row: unknown): row is StoredMailAccount {
  const stored = asRecord(row)
  return (
    TEXTS.every(name => typeof stored[name] === 'string') &&
    isMailLevel(stored.level) &&
    isOneOf(MAIL_STATES, stored.state)
  )
}
