import { existsSync } from 'node:fs'
import { pace } from '../lib/pace.mjs'
import { changeHub, HOST, hub, refuse } from './hub.mjs'

/** What it prints. @param {string} verb @param {Record<string, any>} flags */
export function authAnswer(verb, flags) {
  const host = flags.hostname ?? HOST
  if (verb === 'status') return status()
  if (verb === 'token') {
    const { accounts } = hub()
    const here = accounts.filter(one => (one.host ?? HOST) === host && one.ok !== false)
    const found = here.find(one => (flags.user ? one.user === flags.user : one.active))
    if (!found)
      refuse(`no oauth token found for ${host}${flags.user ? ` account ${flags.user}` : ''}`)
    return `${found.token ?? `${found.user}-token`}\n`
  }
  if (verb === 'git-credential') return credential()
  if (verb === 'switch') {
    changeHub(state => activate(state, host, flags.user))
    process.stderr.write(`✓ Switched active account for ${host} to ${flags.user}\n`)
    return ''
  }
  refuse(`unknown command "${verb}" for "gh auth"`)
}

/** Git asks for a password. The token of the environment goes before the active account. */
function credential() {
  if (process.argv.at(-1) !== 'get') return ''
  const active = hub().accounts.find(one => one.active && one.ok !== false)
  const token = process.env.GH_TOKEN ?? active?.token ?? `${active?.user}-token`
  const user = process.env.GH_TOKEN ? 'x-access-token' : active?.user
  return `username=${user}\npassword=${token}\n`
}

function activate(state, host, user) {
  const here = state.accounts.filter(one => (one.host ?? HOST) === host)
  if (!here.some(one => one.user === user)) refuse(`not logged in to ${host} account ${user}`)
  for (const one of here) one.active = one.user === user
}

function status() {
  const { accounts } = hub()
  if (accounts.length === 0) {
    refuse('You are not logged into any GitHub hosts. To log in, run: gh auth login')
  }
  const hosts = [...new Set(accounts.map(one => one.host ?? HOST))]
  const blocks = hosts.map(host => {
    const rows = accounts.filter(one => (one.host ?? HOST) === host)
    return [host, ...rows.map(one => describe(host, one))].join('\n')
  })
  process.exitCode = accounts.some(one => one.ok === false) ? 1 : 0
  return `${blocks.join('\n\n')}\n`
}

function describe(host, account) {
  const active = `  - Active account: ${account.active === true}`
  return account.ok === false
    ? `  X Failed to log in to ${host} account ${account.user} (keyring)\n${active}\n  - The token in keyring is invalid.\n`
    : `  ✓ Logged in to ${host} account ${account.user} (keyring)\n${active}\n  - Git operations protocol: https\n  - Token: ****\n`
}

/** The device login; the file's `login` decides: { user, code, url, after (ms), until (file), fail }. */
export function* login(host = HOST) {
  const plan = hub().login ?? {}
  if (plan.fail && !plan.code) refuse(plan.fail)
  process.stderr.write(`! First copy your one-time code: ${plan.code ?? 'ABCD-1234'}\n`)
  process.stderr.write(`Open this URL to continue: ${plan.url ?? `https://${host}/login/device`}\n`)
  while (plan.until && !existsSync(plan.until)) yield 20
  yield plan.after ?? 6000 * pace
  if (plan.fail) refuse(plan.fail)
  const user = plan.user ?? 'second'
  changeHub(state => {
    if (!state.accounts.some(one => one.user === user && (one.host ?? HOST) === host)) {
      state.accounts.push({ user, host, token: `${user}-token` })
    }
    activate(state, host, user)
  })
  process.stderr.write(`✓ Authentication complete.\n✓ Logged in as ${user}\n`)
  return ''
}
