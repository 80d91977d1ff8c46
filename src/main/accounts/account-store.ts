import { basename } from 'node:path'
import {
  type Account,
  DEFAULT_ACCOUNT_ID,
  defaultAccount,
  isDefaultAccount,
} from '../../shared/accounts/accounts'
import { asName, asRecord, asText } from '../../shared/read'
import { JsonFile, listUnder } from '../stores/json-file'

interface Ledger {
  /** Empty for the user's own login. */
  defaultId: string
  /** The added accounts; the user's own is in none of the files. */
  accounts: Account[]
  /** Rows with a slip of the user's. They stay in the file, to be mended. */
  unread: unknown[]
}

/**
 * The added accounts and the chosen default. People edit this file by hand (the extra variables of
 * a Bedrock account can be written nowhere else), so one bad row must not cost the others.
 */
export class AccountStore {
  private readonly file: JsonFile
  private ledger: Ledger = { defaultId: '', accounts: [], unread: [] }
  private whole = true

  constructor(filePath: string) {
    this.file = new JsonFile(filePath, 0o600)
  }

  /** As the user finds it in the state folder. */
  get name(): string {
    return basename(this.file.path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    this.whole = !(await this.file.hasCopy())
    this.ledger = { defaultId: asText(asRecord(value).defaultId), ...readRows(value) }
  }

  /** False while accounts are missing here that a damaged file, or a damaged row, still names. */
  get loadedWhole(): boolean {
    return this.whole && this.ledger.unread.length === 0
  }

  /** What a repository without an account of its own runs on. */
  fallback(): Account {
    return this.get(this.ledger.defaultId) ?? defaultAccount()
  }

  list(): Account[] {
    return [defaultAccount(), ...this.ledger.accounts]
  }

  get(id: string): Account | null {
    return this.list().find(account => account.id === id) ?? null
  }

  setDefault(id: string): Promise<void> {
    const defaultId = id === DEFAULT_ACCOUNT_ID ? '' : id
    return this.change(ledger => ({ ...ledger, defaultId }))
  }

  async add(account: Account): Promise<void> {
    if (isDefaultAccount(account)) return
    await this.change(ledger => ({
      ...ledger,
      accounts: [...without(ledger, account.id), account],
    }))
  }

  remove(id: string): Promise<void> {
    return this.change(ledger => {
      const accounts = without(ledger, id)
      return accounts.length === ledger.accounts.length ? ledger : { ...ledger, accounts }
    })
  }

  /** It counts once it is written. */
  private change(edit: (ledger: Ledger) => Ledger): Promise<void> {
    return this.file.queue(async () => {
      this.ledger = await this.withEdits()
      const next = edit(this.ledger)
      if (next === this.ledger) return
      const { defaultId, accounts, unread } = next
      const content = { ...(defaultId !== '' && { defaultId }), accounts: [...accounts, ...unread] }
      await this.file.replace(JSON.stringify(content, null, 2))
      this.ledger = next
    })
  }

  /**
   * With what the user has written into the file since it was read: variables, which can be written
   * nowhere else, and whole accounts. Only what is in memory outlives their next slip.
   */
  private async withEdits(): Promise<Ledger> {
    const { ledger } = this
    const found = await this.file.read()
    // It may pass; a write now would drop what the user wrote.
    if (found.kind === 'failed') throw found.error
    if (found.kind === 'damaged') await this.file.setAside(found)
    if (found.kind !== 'read') return ledger
    const { accounts: rows, unread } = readRows(found.value)
    const known = ledger.accounts.map(account => {
      const row = rows.find(({ id }) => id === account.id)
      const hasVariables = account.kind === 'bedrock' && row?.kind === 'bedrock'
      return hasVariables ? { ...account, env: row.env } : account
    })
    return { ...ledger, accounts: [...known, ...rows.filter(({ id }) => !this.get(id))], unread }
  }
}

function without({ accounts }: Ledger, id: string): Account[] {
  return accounts.filter(account => account.id !== id)
}

/** Twelve characters that start with the time. */
export function newId(): string {
  const random = Math.random().toString(36).slice(2, 6).padEnd(4, '0')
  return `${Date.now().toString(36)}${random}`
}

function readRows(value: unknown): Pick<Ledger, 'accounts' | 'unread'> {
  const rows = listUnder(value, 'accounts')
  return {
    accounts: rows.flatMap(readAccount),
    unread: rows.filter(row => readAccount(row).length === 0),
  }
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
