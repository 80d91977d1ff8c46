import type { AccountsSnapshot, AccountView } from '../../shared/accounts/accounts'
import type { ListGap } from '../../shared/session/list-gap'
import type { ClamshellStatus } from '../../shared/shell/clamshell'
import type { SetupStatus } from '../../shared/shell/setup-status'
import type { UpdateStatus } from '../../shared/shell/update'
import type { AppState } from './app-state'

interface ApplicationState {
  cheatsheet: boolean
  updateStatus: UpdateStatus | null
  /** Null without a lid; undefined until it is known. */
  clamshell: ClamshellStatus | null | undefined
  setup: SetupStatus | null
  listGap: ListGap | null
  accounts: AccountView[]
  loggingIn: string | null
  keysLeftOut: string[]
  /** Null until they are known. From the first pushed ones on, an answer is old. */
  accountsFrom: 'answer' | 'push' | null
  /** Links to pull requests and issues open beside the conversation, and not in the browser. */
  githubViewer: boolean
}

export const noApplication: ApplicationState = {
  cheatsheet: false,
  updateStatus: null,
  clamshell: undefined,
  setup: null,
  listGap: null,
  accounts: [],
  loggingIn: null,
  keysLeftOut: [],
  accountsFrom: null,
  githubViewer: true,
}

/** What the main process tells about the application as a whole, and what lies over every screen. */
export const applicationChanges = {
  updateStatus(state: AppState, { status }: { status: UpdateStatus }): AppState {
    return { ...state, updateStatus: status }
  },

  clamshell(state: AppState, { status }: { status: ClamshellStatus | null }): AppState {
    return { ...state, clamshell: status }
  },

  setup(state: AppState, { probe }: { probe: SetupStatus }): AppState {
    return { ...state, setup: probe }
  },

  listGap(state: AppState, { gap }: { gap: ListGap | null }): AppState {
    return { ...state, listGap: gap }
  },

  /** `initial`: the answer to the question at start, which may arrive after something newer. */
  accounts(
    state: AppState,
    { snapshot, initial = false }: { snapshot: AccountsSnapshot; initial?: boolean },
  ): AppState {
    if (initial && state.accountsFrom === 'push') return state
    const { accounts, loggingIn, keysLeftOut } = snapshot
    return { ...state, accounts, loggingIn, keysLeftOut, accountsFrom: initial ? 'answer' : 'push' }
  },

  githubViewer(state: AppState, { enabled }: { enabled: boolean }): AppState {
    return { ...state, githubViewer: enabled }
  },

  cheatsheet(state: AppState, { open }: { open: boolean }): AppState {
    return state.cheatsheet === open ? state : { ...state, cheatsheet: open }
  },
}
