import { accountUi } from './account-ui'
import { accounts } from './accounts'
import { aiReview } from './ai-review'
import { autopilot } from './autopilot'
import { catchup } from './catchup'
import { changes } from './changes'
import { chat } from './chat'
import { common } from './common'
import { concierge } from './concierge'
import { config } from './config'
import { digest } from './digest'
import { focus } from './focus'
import { github } from './github'
import { instructions } from './instructions'
import { keys } from './keys'
import { mail } from './mail'
import { menu } from './menu'
import { nextChat } from './next-chat'
import { nextSession } from './next-session'
import { nextSessions } from './next-sessions'
import { nextShell } from './next-shell'
import { nextSideA } from './next-side-a'
import { nextSideB } from './next-side-b'
import { nextTeam } from './next-team'
import { notify } from './notify'
import { overview } from './overview'
import { pending } from './pending'
import { prompt } from './prompt'
import { reader } from './reader'
import { rebuild } from './rebuild'
import { session } from './session'
import { settings } from './settings'
import { setup } from './setup'
import { start } from './start'
import { style } from './style'
import { time } from './time'
import { trash } from './trash'
import { viewer } from './viewer'
import { workBoard } from './work-board'
import { worktime } from './worktime'

// The Japanese dictionary defines the shape; the English one must match it.
export const ja = {
  accountUi,
  accounts,
  catchup,
  config,
  digest,
  autopilot,
  notify,
  prompt,
  session,
  settings,
  setup,
  common,
  keys,
  overview,
  pending,
  concierge,
  time,
  changes,
  chat,
  focus,
  viewer,
  github,
  trash,
  worktime,
  aiReview,
  instructions,
  rebuild,
  start,
  style,
  reader,
  mail,
  menu,
  nextShell,
  nextSession,
  nextSessions,
  nextTeam,
  workBoard,
  nextChat,
  nextSideA,
  nextSideB,
}

export type Dictionary = typeof ja
