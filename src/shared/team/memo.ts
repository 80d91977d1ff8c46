/** An open commitment of a manager, as its card shows it. */
export interface MemoView {
  no: number
  text: string
  with: string | null
  due: string | null
  source: 'human' | 'ai'
  createdAt: number
  replyTo: string | null
}
