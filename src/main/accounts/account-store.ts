import {
  type Account,
  DEFAULT_ACCOUNT_ID,
  defaultAccount,
  isDefaultAccount,
} from '../../shared/accounts/accounts'
import { asName, asRecord, asText } from '../../shared/read'
import { Held } from '../stores/held'
import { JsonFile, listUnder } from '../stores/json-file'

interface Ledger {
  /** Empty for the user's own login. */
  defaultId: string
  /** The added accounts; the user's own is in none of the files. */
  accounts: Account[]
}

/**
 * The added accounts and the chosen default. People edit this file by hand (the extra variables of
 * a Bedrock account can be written nowhere else), so one bad row must not cost the others.
 */
export class AccountStore {
  private readonly file: JsonFile
  private readonly ledger = new Held<Ledger>({ defaultId: '', accounts: [] })

  constructor(filePath: string) {
    this.file = new JsonFile(filePath, 0o600)
  }

  async load(): Promise<void> {
    const { value, intact } = await this.file.load()
    if (!intact) {
      console.warn(
        `The AI accounts in ${this.file.path} could not be read. The file was set aside as ${this.file.path}.corrupt, and only the user's own login is known`,
      )
    }
    this.ledger.set({
      defaultId: asText(asRecord(value).defaultId),
      accounts: listUnder(value, 'accounts').flatMap(readAccount),
    })
  }

  /** What a repository without an account of its own runs on. */
  fallback(): Account {
    return this.get(this.ledger.value.defaultId) ?? defaultAccount()
  }

  list(): Account[] {
    return [defaultAccount(), ...this.ledger.value.accounts]
  }

  get(id: string): Account | null {
    return this.list().find(account => account.id === id) ?? null
  }

  setDefault(id: string): Promise<void> {
    return this.change({ ...this.ledger.value, defaultId: id === DEFAULT_ACCOUNT_ID ? '' : id })
  }

  async add(account: Account): Promise<void> {
    if (isDefaultAccount(account)) return
    await this.change({ ...this.ledger.value, accounts: [...this.without(account.id), account] })
  }

  async remove(id: string): Promise<void> {
    const accounts = this.without(id)
    if (accounts.length === this.ledger.value.accounts.length) return
    await this.change({ ...this.ledger.value, accounts })
  }

  private without(id: string): Account[] {
    return this.ledger.value.accounts.filter(account => account.id !== id)
  }

  private change(next: Ledger): Promise<void> {
    const { defaultId, accounts } = next
    return this.ledger.change(next, () =>
      this.file.queue(async () => {
        const rows = await this.withEdits(accounts)
        const content = { ...(defaultId !== '' && { defaultId }), accounts: rows }
        await this.file.replace(JSON.stringify(content, null, 2))
      }),
    )
  }

  /**
   * What the user has written into the file since it was read stays there, and counts from the next
   * start: variables, which can be written nowhere else, and whole accounts.
   */
  private async withEdits(accounts: Account[]): Promise<Account[]> {
    const found = await this.file.read()
    // It may pass; a write now would drop what the user wrote.
    if (found.kind === 'failed') throw found.error
    if (found.kind === 'damaged') await this.file.setAside(found)
    if (found.kind !== 'read') return accounts
    const rows = listUnder(found.value, 'accounts').flatMap(readAccount)
    const written = this.ledger.sure.accounts
    const known = new Set([...written, ...accounts].map(({ id }) => id))
    const edited = accounts.map(account => {
      // What this change brings is newer than the file.
      if (!written.includes(account)) return account
      const row = rows.find(({ id }) => id === account.id)
      const hasVariables = account.kind === 'bedrock' && row?.kind === 'bedrock'
      return hasVariables ? { ...account, env: row.env } : account
    })
    return [...edited, ...rows.filter(({ id }) => !known.has(id))]
  }
}

/** Twelve characters that start with the time. */
export function newId(): string {
  const random = Math.random().toString(36).slice(2, 6).padEnd(4, '0')
  return `${Date.now().toString(36)}${random}`
}

function readAccount(row: unknown): Account[] {
  const { id: stored, kind, configDir, profile, region, env } = asRecord(row)
  const id = asName(stored)
  if (id === null || id === DEFAULT_ACCOUNT_ID) return []
  if (kind === 'login') return [{ id, kind, configDir: asName(configDir) }]
  if (kind !== 'bedrock') return []
  const texts = Object.entries(asRecord(env)).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  )
  return [
    {
      id,
      kind,
      profile: asText(profile).trim(),
      region: asText(region).trim(),
      env: Object.fromEntries(texts),
    },
  ]
}
