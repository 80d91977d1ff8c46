import { t } from '../../../shared/i18n'
import type { RecordedEvent } from '../../../shared/session/events'
import { type CommandReply, refuse, say } from '../../../shared/team/command-reply'
import { type HistoryKind, HistorySearch, historyRecord } from '../../../shared/team/history-record'

/** Hands a session's record over part by part, until the visitor answers false. */
type ScanHistory = (visit: (part: RecordedEvent[]) => boolean) => Promise<void>

const PART_CHARS = 8000

const OF_FIRST = /^\s*--of(?:[\s=]+(\S+))?(?=\s|$)/
const OF_LATER = /\s--of(?:[\s=]+(\S+))?(?=\s+--from|\s*$)/

/** Takes the flag out that names another session; `key` is null without one. */
export function takeOf(args: string): { key: string | null; rest: string } {
  const flag = OF_FIRST.exec(args) ?? OF_LATER.exec(args)
  if (!flag) return { key: null, rest: args }
  const rest = args.slice(0, flag.index) + args.slice(flag.index + flag[0].length)
  return { key: flag[1] ?? '', rest }
}

/** What `vantrel history` answers. `of`: the short id of another session whose record it is. */
export async function historyReply(
  scan: ScanHistory,
  sub: string,
  args: string,
  of: string | null,
): Promise<CommandReply> {
  if (sub === 'search') return search(scan, args.trim(), of)
  if (sub === 'show') return show(scan, args.trim(), of)
  return refuse(t.rebuild.history.unknownSub(sub))
}

async function search(scan: ScanHistory, words: string, of: string | null): Promise<CommandReply> {
  const texts = t.rebuild.history
  if (words === '') return refuse(texts.emptyQuery)
  const found = new HistorySearch(words)
  await scan(part => {
    found.look(part)
    return true
  })
  const { hits, total } = found
  if (total === 0) return say(texts.none(words))
  const rows = hits
    .toReversed()
    .map(({ seq, kind, excerpt }) => `  ${seq}  ${kindName(kind, of)}  ${excerpt}`)
  const hint = texts.fullHint(showCommand(texts.seqPlaceholder, of))
  return say([texts.head(words, hits.length, total), hint, ...rows].join('\n'))
}

async function show(scan: ScanHistory, args: string, of: string | null): Promise<CommandReply> {
  const texts = t.rebuild.history
  const searchCommand = `${texts.searchUsage}${ofFlag(of)}`
  const [number = ''] = args.split(/\s/, 1)
  if (!/^\d+$/.test(number)) return refuse(texts.noSeq(searchCommand))
  const seq = Number(number)
  const record = await recordAt(scan, seq)
  if (!record) return refuse(texts.missingSeq(seq, searchCommand))

  const { kind, text } = record
  const total = text.length
  const from = /\s--from(?:[\s=]+(\S*))?/.exec(args)
  const first = from ? Number(/^\d+$/.exec(from[1] ?? '')?.[0] ?? 0) : 1
  if (first < 1 || first > Math.max(1, total)) return refuse(texts.badFrom(total))
  const last = endOfPart(text, first - 1)
  const lines = [texts.showHead(seq, kindName(kind, of), total), text.slice(first - 1, last)]
  if (last < total) {
    const command = `${showCommand(seq, of)} --from ${last + 1}`
    lines.push(texts.showMore(total, first, last, command))
  } else if (first > 1) lines.push(texts.showEnd(total, first, last))
  return say(lines.join('\n'))
}

async function recordAt(scan: ScanHistory, seq: number) {
  let found: RecordedEvent | undefined
  await scan(part => {
    found = part.find(recorded => recorded.seq === seq)
    return !found && (part.at(-1)?.seq ?? 0) < seq
  })
  return found ? historyRecord(found.event) : null
}

/** A character that is stored in two halves is lost when they are sent apart. */
function endOfPart(text: string, from: number): number {
  const end = Math.min(text.length, from + PART_CHARS)
  const isSplit = end < text.length && /[\uD800-\uDBFF]/.test(text.charAt(end - 1))
  return isSplit ? end - 1 : end
}

function kindName(kind: HistoryKind, of: string | null): string {
  const texts = t.rebuild.history
  return of !== null && kind === 'reply' ? texts.peerReply : texts.kind[kind]
}

function showCommand(seq: string | number, of: string | null): string {
  return `vantrel history show ${seq}${ofFlag(of)}`
}

function ofFlag(of: string | null): string {
  return of === null ? '' : ` --of ${of}`
}
