import { join } from 'node:path'
import type { IpcHandlers } from '../../shared/api-spec'
import { createProcessSpawner } from '../driver/process-spawner'
import { RepoKeyStore } from '../stores/repo-key-store'
import { AccountBook, type AccountBookDeps } from './account-book'
import { accountEnv, clearedBedrockEnv } from './account-env'
import { AccountStore } from './account-store'
import { listAwsProfiles } from './aws-profiles'
import { createIdentityReader } from './identity-reader'
import { createLoginStarter } from './login-starter'
import { createUsageProbe } from './usage-probe'

export type OpenAccountBook = Pick<
  AccountBookDeps,
  'originKeyOf' | 'visible' | 'onAccount' | 'legacyBedrock' | 'clearLegacyBedrock' | 'publishCards'
> & { stateDir: string }

/** The book on the files of the state folder and the installed `claude`. Call its `init` next. */
export function openAccountBook({ stateDir, ...deps }: OpenAccountBook): AccountBook {
  return new AccountBook({
    ...deps,
    dir: stateDir,
    accounts: new AccountStore(join(stateDir, 'accounts.json')),
    repos: new RepoKeyStore(join(stateDir, 'repo-accounts.json')),
    createReader: () => createIdentityReader({ env: () => clearedBedrockEnv() }),
    createProbe: account =>
      createUsageProbe({
        spawn: createProcessSpawner('claude', () => ({
          ...clearedBedrockEnv(),
          ...accountEnv(account),
        })),
        cwd: stateDir,
      }),
    startLogin: createLoginStarter(),
  })
}

/** The page's calls about AI accounts. */
export function accountHandlers(book: AccountBook) {
  return {
    getAccounts: () => book.snapshot(),
    beginAccountLogin: id => book.beginLogin(id),
    cancelAccountLogin: () => book.cancelLogin(),
    addAccount: draft => book.add(draft),
    removeAccount: id => book.remove(id),
    setDefaultAccount: id => book.setDefault(id),
    repoAccount: repoPath => book.repoAccount(repoPath),
    setRepoAccount: (repoPath, id) => book.setForRepo(repoPath, id),
    refreshUsageLimits: id => book.refreshUsageNow(id),
    listAwsProfiles,
  } satisfies Partial<IpcHandlers>
}
