/** One mail as whoever gets it reads it. */
export interface ReadMail {
  threadId: string
  from: string
  to: string
  cc: string
  /** The bare addresses of To and Cc. */
  recipients: string[]
  subject: string
  inReplyTo: string
  references: string
  text: string
}

/** One person's Gmail, and what the person does there. */
export interface Mailbox {
  readonly email: string
  /** What the company's administrator answers in place of a consent. */
  refusal: string | null
  /** Scopes whose boxes the person leaves unchecked on the consent page, such as `gmail.compose`. */
  unchecked: string[]
  messages: { id: string; threadId: string; labelIds: string[] }[]
  /** A mail arrives, headers and all. */
  receive(
    source: string | Uint8Array,
    options?: { labels?: string[]; threadId?: string },
  ): { id: string; threadId: string; labelIds: string[] }
  addLabel(name: string): { id: string }
  drafts(): (ReadMail & { id: string })[]
  editDraft(id: string, source: string): void
  deleteDraft(id: string): boolean
  sent(): ReadMail[]
}

/** How a request is answered whose path holds `on`. Without `done` it does nothing. */
export interface Answering {
  on: string
  /** How often; once by default. */
  times?: number
  wait?: number
  /** Answers only after this. */
  until?: Promise<unknown>
  status?: number
  body?: unknown
  /** No answer ever comes. */
  silent?: boolean
  /** What was asked is done, whatever is answered. */
  done?: boolean
}

export interface Google {
  /** For VANTREL_GOOGLE_ENDPOINT. */
  base: string
  asked: { method: string; path: string; query: string }[]
  /** The person with this address, who gets a mailbox the first time. */
  person(email: string): Mailbox
  /** What a person downloads who has made an OAuth client. `company`: only its people may use it. */
  clientFile(client?: { id?: string; company?: string; kind?: 'installed' | 'web' }): string
  /** Does what the person does on the consent page; null refuses. Answers what the browser shows last. */
  consent(address: string, email: string | null): Promise<string>
  /** Replaces the rules by which requests are answered otherwise. */
  answer(...rules: Answering[]): void
  /** The person takes every permission back. */
  revokeAll(email: string): void
  expireTokens(): void
  close(): void
}

export function startGoogle(options?: { port?: number; wait?: number }): Promise<Google>
