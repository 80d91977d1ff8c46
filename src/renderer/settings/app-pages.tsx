import type { ComponentType } from 'react'
import { AccountsSection } from '../accounts/AccountsSection'
import type { AccountLogin } from '../accounts/use-account-login'
import type { AppPage } from '../store/settings-pages'
import { AppearancePage } from './AppearancePage'
import { GeneralPage } from './GeneralPage'
import { MailPage } from './mail/MailPage'
import { ReaderPage } from './ReaderPage'
import { ReplyStylePage } from './ReplyStylePage'
import { SetupPane } from './setup/SetupPane'

interface AppPageProps {
  /** It goes on while another page is open. */
  login: AccountLogin
}

/** The pages about the application. */
export const APP_PAGE_BODIES: Record<AppPage, ComponentType<AppPageProps>> = {
  general: GeneralPage,
  appearance: AppearancePage,
  accounts: AccountsSection,
  mail: MailPage,
  style: ReplyStylePage,
  reader: ReaderPage,
  setup: SetupPane,
}
