import { type AxNode, findNode, hasClass, walkTree } from './ax-tree'
import type { ReadMessage } from './reader-spec'
import { bodyOf } from './slack-body'
import { TS } from './slack-place'

/** The first item of a direct message, which introduces the other person. */
const NOT_A_POST = /^0+\.0*1?$/
const LIST_ITEM = 'message-list_'
/** A post in a thread: the conversation, the parent's time stamp, and the post's own at the end. */
const THREAD_LIST = /^([CDG][A-Z0-9]+)-(\d{10}\.\d{6})-thread-list-Thread_(\d{10}\.\d{6})$/

const HOVER = 'c-message_kit__hover'

/** The posts on screen, oldest first: of the conversation, or of the open thread of this parent. */
export function extract(tree: AxNode, thread: string | null): ReadMessage[] {
  const posts: ReadMessage[] = []
  walkTree(tree, node => {
    const ts = node.i === undefined ? null : itemTs(node.i, thread)
    if (ts === null) return true
    const post = messageOf(node, ts)
    if (post) posts.push(post)
    return false
  })
  return posts
}

function itemTs(id: string, thread: string | null): string | null {
  if (thread !== null) {
    const item = threadItem(id)
    return item?.parent === thread ? item.ts : null
  }
  if (!id.startsWith(LIST_ITEM)) return null
  const ts = id.slice(LIST_ITEM.length)
  return TS.test(ts) && !NOT_A_POST.test(ts) ? ts : null
}

export function threadItem(id: string) {
  const [, conversation, parent, ts] = THREAD_LIST.exec(id) ?? []
  return conversation && parent && ts ? { conversation, parent, ts } : null
}

function messageOf(item: AxNode, ts: string): ReadMessage | null {
  const hover = findNode(item, node => hasClass(node, name => name === HOVER))
  if (!hover) return null
  let sender: string | undefined
  let fileOwner: string | undefined
  let replies: string | null = null
  let notice = false
  const files = new Set<string>()
  walkTree(hover, node => {
    for (const name of node.c ?? []) {
      if (name === 'c-message__sender_button') sender ??= node.t || undefined
      else if (name === 'c-message__reply_count') replies = node.t || null
      else if (name.startsWith('c-message_kit__file__meta__name')) fileOwner ??= node.t || undefined
      else if (name.startsWith('c-message__rollup_member')) notice = true
      else if (name.startsWith('c-pillow_file_container') && node.d) {
        files.add(node.d)
        return false
      }
    }
    return true
  })
  const who = notice ? null : (sender ?? nameInTitle(item.t) ?? fileOwner ?? null)
  return { ts, who, text: bodyOf(hover), files: [...files], replies, notice }
}

/** A list item is titled with its sender, " : " and the rest. */
function nameInTitle(title = ''): string | null {
  const end = title.indexOf(' : ')
  return end > 0 ? title.slice(0, end) : null
}
