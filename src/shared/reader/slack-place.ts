import type { AppPlace, LinkedPlace } from './reader-spec'
import { isWorkspaceHost, WEB_CLIENT_HOST } from './slack-hosts'

/** Ten digits of seconds and six of microseconds. */
export const TS = /^\d{10}\.\d{6}$/
const WORKSPACE = /^[TE][A-Z0-9]{6,}$/
export const CONVERSATION = /^[CDG][A-Z0-9]{6,}$/

const WEB_CLIENT = `https://${WEB_CLIENT_HOST}/client/`

/** The workspace and the conversation in the address of Slack's page. */
export function placeOfPage(address: string): Pick<AppPlace, 'workspace' | 'conversation'> | null {
  const [workspace = '', conversation = ''] = segmentsOf(address.slice(WEB_CLIENT.length))
  if (!WORKSPACE.test(workspace)) return null
  return { workspace, conversation: CONVERSATION.test(conversation) ? conversation : null }
}

export function isPageAddress(address: string): boolean {
  return address.startsWith(WEB_CLIENT)
}

export function place(href: string, known: Record<string, string>): LinkedPlace {
  if (!URL.canParse(href)) return null
  const { hostname: host, pathname, searchParams } = new URL(href)
  const segments = segmentsOf(pathname)
  if (host === WEB_CLIENT_HOST) return placeInWebClient(segments)
  if (!isWorkspaceHost(host)) return null
  const [kind, conversation = '', post = ''] = segments
  if (kind !== 'archives' && kind !== 'messages') return null
  if (!CONVERSATION.test(conversation)) return null
  // The table is a file that anybody may edit: an id that no link can name counts as unknown.
  const workspace = known[host] ?? ''
  if (!WORKSPACE.test(workspace)) return { ok: false, where: host }
  const thread = searchParams.get('thread_ts') ?? ''
  const message = tsOfPermalink(post)
  return {
    ok: true,
    place: { workspace, conversation, thread: TS.test(thread) ? thread : null, message },
  }
}

function placeInWebClient(segments: string[]): LinkedPlace {
  const [client, workspace = '', conversation = '', kind, pane = ''] = segments
  if (client !== 'client') return null
  if (!WORKSPACE.test(workspace) || !CONVERSATION.test(conversation)) return null
  const thread = kind === 'thread' ? (/-(\d{10}\.\d{6})$/.exec(pane)?.[1] ?? null) : null
  return { ok: true, place: { workspace, conversation, thread, message: null } }
}

/** "p1700000000000100" is the post of 1700000000.000100. */
function tsOfPermalink(segment: string): string | null {
  const digits = /^p(\d{10})(\d{6})$/.exec(segment)
  return digits && `${digits[1]}.${digits[2]}`
}

/** Tests each field, so that no other key or path gets into the application's link. */
export function linkTo(at: AppPlace): string {
  const { workspace, conversation, thread, message } = at
  const sound =
    WORKSPACE.test(workspace) &&
    (conversation === null || CONVERSATION.test(conversation)) &&
    (thread === null || TS.test(thread)) &&
    (message === null || TS.test(message))
  if (!sound) throw new Error(`not a Slack place: ${JSON.stringify(at)}`)
  if (conversation === null) return `slack://open?team=${workspace}`
  const query = [`team=${workspace}`, `id=${conversation}`]
  if (thread !== null) query.push(`thread_ts=${thread}`)
  if (message !== null) query.push(`message=${message}`)
  return `slack://channel?${query.join('&')}`
}

export function threadLink(workspace: string, conversation: string, post: string): string {
  return `${WEB_CLIENT}${workspace}/${conversation}/thread/${conversation}-${post}`
}

function segmentsOf(path: string): string[] {
  return path.split(/[?#]/, 1)[0]!.split('/').filter(Boolean)
}
