import { t } from '../i18n'
import { type Refusal, refuse } from '../result'

/** What a session writes to `vantrel mail draft`. What isn't given is empty. */
interface DraftInput {
  to: string
  cc: string
  subject: string
  /** The mail that is answered, by Gmail's id. */
  replyTo: string | null
  body: string
}

const HEADERS = new Map<string, 'to' | 'cc' | 'subject' | 'replyTo'>([
  ['to', 'to'],
  ['cc', 'cc'],
  ['subject', 'subject'],
  ['reply-to-message', 'replyTo'],
])

const MESSAGE_ID = /^[a-z0-9]+$/i
/** Enough to find the line again. */
const SHOWN_CHARS = 20

/** Headers, an empty line, and the body. */
export function parseDraftInput(text: string): { ok: true; draft: DraftInput } | Refusal {
  const texts = t.mail.draft
  const lines = text.split('\n')
  const gap = lines.findIndex(line => line.trim() === '')
  const head = gap < 0 ? lines : lines.slice(0, gap)
  const body = gap < 0 ? [] : lines.slice(gap + 1)
  const draft: DraftInput = { to: '', cc: '', subject: '', replyTo: null, body: '' }
  for (const line of head) {
    const [, name = '', rest = ''] = /^([a-z-]+)\s*:\s?([\s\S]*)$/i.exec(line) ?? []
    if (name === '') return refuse(texts.badHeader(line.trimEnd().slice(0, SHOWN_CHARS)))
    const field = HEADERS.get(name.toLowerCase())
    if (!field) return refuse(texts.unknownHeader(name))
    const value = rest.trim()
    // It would begin a header of its own.
    const isBad = /[\r\n]/.test(value) || (field === 'replyTo' && !MESSAGE_ID.test(value))
    if (isBad) return refuse(texts.badHeader(name))
    draft[field] = value
  }
  draft.body = body.join('\n').replaceAll('\r', '').trim()
  if (draft.to === '') return refuse(texts.noTo)
  return draft.body === '' ? refuse(texts.noBody) : { ok: true, draft }
}
