// What the local frame and the script it puts into the page say to each other.

export type FromPage =
  | ['call', id: number, channel: string, args: unknown[]]
  | ['send', channel: string, args: unknown[]]
  | ['seen', visible: boolean, focused: boolean]
  /** The page asked for a new window. */
  | ['window', url: string]
  /** A question's pressed button. */
  | ['pressed', dialog: number, button: number]
  /** The chosen files; none when cancelled. */
  | ['picked', dialog: number, paths: string[]]
  | ['list', dialog: number, folder: string]
  | ['notification', id: number, event: 'click' | 'close']

export type ToPage =
  | ['answer', id: number, value: unknown]
  | ['failure', id: number, message: string]
  | ['push', channel: string, args: unknown[]]
  | ['draw', item: Overlay]
  | ['remove', id: number]
  | ['listing', dialog: number, listing: Listing]
  | ['badge', text: string]
  | ['front']

/** What the frame draws over the page, as a desktop would over a window. */
export type Overlay = QuestionOverlay | FilesOverlay | NotificationOverlay

export interface QuestionOverlay {
  kind: 'question'
  id: number
  message: string
  detail: string
  buttons: string[]
  defaultId: number
  cancelId: number
}

export interface FilesOverlay {
  kind: 'files'
  id: number
  listing: Listing
}

export interface NotificationOverlay {
  kind: 'notification'
  id: number
  title: string
  subtitle: string
  body: string
  sound: string | null
}

export interface Listing {
  folder: string
  parent: string
  entries: { name: string; path: string; isFolder: boolean }[]
}

/** Why the frame closed the page's socket. Any other end is a break that passes. */
export const CLOSED = {
  /** A newer page took the window over. */
  replaced: 4001,
  /** The line to this page was given up; it must load again. */
  stale: 4002,
  /** The application has ended. */
  ended: 4003,
} as const
