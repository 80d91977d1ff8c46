/** When a sound plays: an answer is needed, a turn came back, a session stopped. */
export type SoundRole = 'attention' | 'done' | 'stopped'

export interface DesktopNotice {
  /** The session that a click opens. */
  sessionId: string | null
  title: string
  subtitle?: string
  body: string
  sound: SoundRole | null
}
