import type { AxNode } from './ax-tree'

/** A place in the application. */
export interface AppPlace {
  workspace: string
  /** Null: the workspace alone. */
  conversation: string | null
  /** The time stamp of a thread's parent post, when the thread is meant. */
  thread: string | null
  /** The time stamp of one post, when one is meant. */
  message: string | null
}

export interface ReadMessage {
  /** The post's time stamp, which identifies it. */
  ts: string
  who: string | null
  text: string
  /** Names of the attachments. */
  files: string[]
  /** The number of replies as the screen words it. */
  replies: string | null
  /** Not a person's post: somebody joined, and the like. */
  notice: boolean
}

/** What a press in the sidebar aims at. */
export type SelectTarget =
  { kind: 'tab'; container: string; label: string } | { kind: 'row'; list: string; id: string }

/** Null: no link to a conversation. Not ok: `where` is a workspace that nobody has seen yet. */
export type LinkedPlace = { ok: true; place: AppPlace } | { ok: false; where: string } | null

/** The ways around an application without links, which bring it to the front. */
export interface SidebarNav {
  /** What the button of the workspace on screen says. */
  workspaceLabel(tree: AxNode): string | null
  listed(tree: AxNode, conversation: string): boolean
  selected(tree: AxNode): string | null
  workspaceTab(label: string): SelectTarget
  conversationRow(conversation: string): SelectTarget
}

/** All that is known of one application whose conversations can be read. Pure functions. */
export interface ReaderSpec {
  label: string
  /** The application's name in sentences. */
  app: string
  bundleId: string
  /** A position before any post: what is opened at it shows its beginning. */
  firstMark: string
  /** Reads a link, with the ids of known workspaces by host. */
  place(href: string, known: Record<string, string>): LinkedPlace
  /** The link that moves the application. Throws on what is no place. */
  linkTo(at: AppPlace): string
  /** A link to the thread that a post began, which reads it. */
  threadLink(workspace: string, conversation: string, post: string): string
  /** What the screen shows; its `message` is always null. */
  where(tree: AxNode): AppPlace | null
  /** The posts of the conversation, or of the open thread with this parent. */
  extract(tree: AxNode, thread: string | null): ReadMessage[]
  /** A workspace's host with its id, when the screen tells both. */
  learn(tree: AxNode): { where: string; workspace: string } | null
  title(tree: AxNode): string
  /** Without the parent post; null when the screen doesn't say it. */
  replyCount(tree: AxNode, thread: string): number | null
  sidebar?: SidebarNav
}
