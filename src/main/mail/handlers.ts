import type { IpcHandlers } from '../../shared/api-spec'
import type { MailAccountBook } from './mail-account-book'

/** The page's calls about mail accounts. */
export function mailHandlers(book: MailAccountBook) {
  return {
    mailAccounts: () => book.look(),
    loginMail: request => book.login(request),
    cancelMailLogin: () => book.cancelLogin(),
    setDefaultMail: id => book.setDefault(id),
    logoutMail: id => book.logout(id),
    mailAdminText: id => book.adminText(id),
    repoMail: repoPath => book.repoStatus(repoPath),
    setRepoMail: (repoPath, id) => book.setForRepo(repoPath, id),
  } satisfies Partial<IpcHandlers>
}
