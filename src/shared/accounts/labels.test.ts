import { beforeEach, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { type Account, type AccountView, defaultAccount, type Identity } from './accounts'
import { accountLabel, identityLabel, nameAmong } from './labels'

beforeEach(() => setLocale('en'))

const who = (fields: Partial<Identity>): Identity => ({
  orgId: 'o',
  email: '',
  orgName: '',
  subscriptionType: '',
  authMethod: '',
  ...fields,
})

test.each([
  [{ email: 'mia@example.com', orgName: 'Acme' }, 'Acme'],
  // Every personal account has such an organisation.
  [{ email: 'mia@example.com', orgName: "mia@example.com's Organization" }, 'mia'],
  [{ email: '@example.com' }, '@example.com'],
  [{}, 'Unknown identity'],
])('%o is called %s', (fields, label) => expect(identityLabel(who(fields))).toBe(label))

test('accounts of one organisation are told apart by their address', () => {
  const view = (id: string, label: string, identity: Identity | null) =>
    ({ id, label, identity }) as AccountView
  const all = [
    view('a', 'Acme', who({ email: 'mia@acme.example' })),
    view('b', 'Acme', who({ email: 'ken@acme.example' })),
    view('c', 'Mine', who({ email: 'mia@example.com' })),
    view('d', 'New', null),
    view('e', 'New', null),
  ]
  expect(all.map(account => nameAmong(all, account))).toEqual([
    'Acme · mia@acme.example',
    'Acme · ken@acme.example',
    'Mine',
    'New',
    'New',
  ])
})

test('an account is called "not logged in" only after its login was read', () => {
  const own = defaultAccount()
  const added: Account = { id: 'b', kind: 'login', configDir: '/b' }
  const bedrock: Account = { id: 'c', kind: 'bedrock', profile: '', region: '', env: {} }
  expect(accountLabel(own, null, 'loading')).toBe('~/.claude')
  expect(accountLabel(added, null, 'failed')).toBe('AI accounts')
  expect(accountLabel(own, null)).toBe('~/.claude (not logged in)')
  expect(accountLabel(added, null)).toBe('AI account (not logged in)')
  expect(accountLabel(bedrock, null)).toBe('Bedrock · (no profile selected)')
})
