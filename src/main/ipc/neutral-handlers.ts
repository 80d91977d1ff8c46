import type { IpcHandlers } from '../../shared/api-spec'
import { t } from '../../shared/i18n'
import { refuse } from '../../shared/result'

const notSaved = () => refuse(t.settings.repo.saveFailed)
const notDone = () => refuse(t.mail.page.actionFailed)
const nothing = () => {}

/**
 * The calls whose owner isn't built yet. Reading finds nothing, doing is refused; none of them
 * says that something was done. Whoever builds an owner moves its calls from here to
 * `buildHandlers`; the list ends empty and then goes.
 */
export const neutralHandlers = {
  // Settings of a repository. No reason is given: the true one would be that nobody looked.
  repoMail: () => ({ key: null, accountId: null, reason: '', accounts: [] }),
  setRepoMail: notSaved,

  // Mail, writing style and the reader
  // No session asks any more: what still stands in an old conversation can't be answered.
  answerMailSend: () => refuse(t.mail.send.settled),
  mailAccounts: () => [],
  loginMail: () => ({ ok: false, reason: t.mail.page.actionFailed, outcome: 'failed' }),
  cancelMailLogin: nothing,
  setDefaultMail: notDone,
  logoutMail: notDone,
  mailAdminText: () => '',
  getReplyStyle: () => ({ text: '', path: '', custom: false }),
} satisfies Partial<IpcHandlers>
