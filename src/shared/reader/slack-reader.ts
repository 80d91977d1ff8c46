import { type AxNode, findNode, hasClass, walkTree } from './ax-tree'
import type { AppPlace, ReaderSpec, SidebarNav } from './reader-spec'
import { isWorkspaceHost } from './slack-hosts'
import { CONVERSATION, isPageAddress, linkTo, place, placeOfPage, threadLink } from './slack-place'
import { extract, threadItem } from './slack-posts'

const TEAMS = 'p-team_sidebar__teams'
const TEAM_ITEM = 'p-team_sidebar__item'
const SIDEBAR = 'p-channel_sidebar'

/** What the screen shows, by the address of its page and the posts of an open thread. */
function where(tree: AxNode): AppPlace | null {
  const page = findNode(tree, ({ r, u }) => r === 'AXWebArea' && isPageAddress(u ?? ''))
  const shown = page && placeOfPage(page.u ?? '')
  if (!shown) return null
  const { workspace, conversation } = shown
  let thread: string | null = null
  if (conversation !== null) {
    findNode(tree, ({ i }) => {
      const item = i === undefined ? null : threadItem(i)
      if (item?.conversation !== conversation) return false
      thread = item.parent
      return true
    })
  }
  return { workspace, conversation, thread, message: null }
}

/** Times are links with the workspace's host. Those of two workspaces tell nothing. */
function learn(tree: AxNode): { where: string; workspace: string } | null {
  const shown = where(tree)
  if (!shown) return null
  const hosts = new Set<string>()
  walkTree(tree, node => {
    if (!node.u || !hasClass(node, name => name === 'c-timestamp')) return
    if (!URL.canParse(node.u)) return
    const { hostname } = new URL(node.u)
    if (isWorkspaceHost(hostname)) hosts.add(hostname)
  })
  const [host] = hosts
  return host && hosts.size === 1 ? { where: host, workspace: shown.workspace } : null
}

/** The sidebar comes first: in the background, the window keeps its former title. */
function title(tree: AxNode): string {
  const conversation = where(tree)?.conversation
  const row = sidebarRows(tree).find(({ i }) => i === conversation)
  const name = row && isSelectedRow(row) ? textIn(row) : ''
  return name || (findNode(tree, ({ r, t }) => r === 'AXWindow' && Boolean(t))?.t ?? '')
}

function textIn(row: AxNode): string {
  const texts: string[] = []
  walkTree(row, ({ r, v }) => {
    if (r === 'AXStaticText' && v) texts.push(v)
  })
  return texts.join('').trim()
}

function replyCount(tree: AxNode, thread: string): number | null {
  const separator = findNode(tree, node =>
    hasClass(node, name => name === 'p-threads_flexpane__separator'),
  )
  if (!separator) return null
  const label: string[] = []
  walkTree(separator, ({ v, t }) => {
    label.push(v || t || '')
  })
  // Large numbers are written in groups: "1,200 replies" or "1.200 Antworten" aren't one.
  const digits = /\d+(?:[,.’\s]\d{3})*/.exec(label.join(''))
  if (!digits || extract(tree, thread).length === 0) return null
  return Number(digits[0].replace(/\D/g, ''))
}

/** The button's own title also counts what is unread; its picture is described by the name alone. */
function tabLabel({ k: [first] = [], t }: AxNode): string | null {
  return (first?.r === 'AXImage' && first.d) || t || null
}

function sidebarRows(tree: AxNode): AxNode[] {
  const sidebar = findNode(tree, node => hasClass(node, name => name === SIDEBAR))
  const rows: AxNode[] = []
  if (!sidebar) return rows
  walkTree(sidebar, node => {
    if (node.r === 'AXRow' && CONVERSATION.test(node.i ?? '')) rows.push(node)
  })
  return rows
}

function isSelectedRow({ k: [first] = [] }: AxNode): boolean {
  return Boolean(first && hasClass(first, name => name === `${SIDEBAR}__channel--selected`))
}

const sidebar: SidebarNav = {
  workspaceLabel(tree) {
    const active = findNode(
      tree,
      ({ c }) => Boolean(c?.includes(TEAM_ITEM)) && Boolean(c?.includes(`${TEAM_ITEM}--active`)),
    )
    return active && tabLabel(active)
  },
  listed: (tree, conversation) => sidebarRows(tree).some(({ i }) => i === conversation),
  selected: tree => sidebarRows(tree).find(isSelectedRow)?.i ?? null,
  workspaceTab: label => ({ kind: 'tab', container: TEAMS, label }),
  conversationRow: id => ({ kind: 'row', list: SIDEBAR, id }),
}

/** Slack's application for the Mac, by the handles of its screen. */
export const slackReader: ReaderSpec = {
  label: 'Slack',
  app: 'Slack',
  bundleId: 'com.tinyspeck.slackmacgap',
  firstMark: '1000000000.000000',
  place,
  linkTo,
  threadLink,
  where,
  extract,
  learn,
  title,
  replyCount,
  sidebar,
}
