/** What a session reads after it has run the `vantrel` command. A refusal ends it with a failure. */
export interface CommandReply {
  ok: boolean
  text: string
}

export const say = (text: string): CommandReply => ({ ok: true, text })
export const refuse = (text: string): CommandReply => ({ ok: false, text })
