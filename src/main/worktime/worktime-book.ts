import type { CardData } from '../../shared/session/card'
import { isCallingLlm } from '../../shared/session/card-rules'
import type { WorktimeSpan } from '../../shared/worktime'
import { type ImportSource, readPastWork } from './past-work'
import { WorktimeFile } from './worktime-file'

/** Two checkpoints. Whoever said nothing for longer was asleep, or the whole Mac was. */
const MAX_SILENCE_MS = 120_000
/** A span gets a row a minute, and whoever looks at the hours reads them all. */
const COMPACT_EVERY_MS = 86_400_000

interface WorktimeDeps {
  file: string
  /** The name of a repository; never rejects. It may be a makeshift for now, so each row asks. */
  repoOf(repoPath: string): Promise<string>
  now(): number
  newId(): string
}

interface OpenSpan {
  id: string
  sessionId: string
  repoPath: string
  /** Null until it is known. */
  repo: string | null
  start: number
  /** When the session was last known to work. */
  seen: number
}

/** A span as far as it has come. */
interface Stretch {
  span: OpenSpan
  end: number
}

/**
 * Records when an AI worked for which session. It follows the cards, and whatever goes wrong is only
 * logged: no record is worth an interruption of the work.
 */
export class WorktimeBook {
  private readonly file: WorktimeFile
  private readonly open = new Map<string, OpenSpan>()
  /** What isn't in the file yet. */
  private readonly waiting = new Set<Stretch>()
  private chain: Promise<unknown> = Promise.resolve()
  private compactedAt: number
  /** When the first span of this run began. */
  private since: number | null = null
  private closed = false

  constructor(private readonly deps: WorktimeDeps) {
    this.file = new WorktimeFile(deps.file)
    this.compactedAt = deps.now()
  }

  /** Takes all cards, each time that they are published. */
  observe(cards: CardData[]): void {
    // Sessions that end with the application are published once more.
    if (this.closed) return
    const now = this.deps.now()
    this.splitAtSilence(now)
    const working = new Set<string>()
    for (const card of cards) {
      if (!isCallingLlm(card)) continue
      working.add(card.sessionId)
      const span = this.open.get(card.sessionId)
      if (span) span.seen = now
      else this.begin(card, now)
    }
    for (const [sessionId, span] of this.open) {
      if (working.has(sessionId)) continue
      this.open.delete(sessionId)
      this.write(span, now)
    }
  }

  /** Once a minute: a crash then costs no more than that. */
  checkpoint(): void {
    const now = this.deps.now()
    this.splitAtSilence(now)
    for (const span of this.open.values()) {
      span.seen = now
      this.write(span, now)
    }
    if (now - this.compactedAt >= COMPACT_EVERY_MS) void this.compact()
  }

  /** Writes what isn't written yet, at once, and ends the record: the application doesn't wait for more. */
  closeAll(): void {
    const now = this.deps.now()
    this.splitAtSilence(now)
    const open = [...this.open.values()].map(span => ({ span, end: now }))
    const rows = [...this.waiting, ...open].flatMap(stretch => toRow(stretch) ?? [])
    this.closed = true
    this.open.clear()
    try {
      this.file.end(rows)
    } catch (error) {
      console.warn('Could not write the last working time', error)
    }
  }

  /** Leaves one row for each span. */
  async compact(): Promise<void> {
    this.compactedAt = this.deps.now()
    await this.queue(async () => {
      const rows = await this.file.read()
      if (rows.spans.length > 0 || rows.mark) await this.file.replace(rows)
    })
  }

  /** Adds the time from before this record, once and for all. */
  async importPast(source: ImportSource): Promise<void> {
    const before = await this.queue(() => this.file.read())
    if (!before || before.mark) return
    // Not in the queue, for which everybody waits who wants to see the hours.
    const past = await readPastWork(source, this.deps.repoOf)
    await this.queue(async () => {
      const { spans } = await this.file.read()
      const until = this.recordedSince(spans)
      const added = past.map(span => ({ ...span, end: Math.min(span.end, until) }))
      await this.file.replace({
        spans: [...spans, ...added.filter(({ start, end }) => end > start)],
        mark: { kind: 'imported', until },
      })
    })
  }

  async spans(): Promise<WorktimeSpan[]> {
    return (await this.queue(() => this.file.read()))?.spans ?? []
  }

  /** Completes when all that was told so far is in the file. */
  async flush(): Promise<void> {
    await this.chain
  }

  private begin({ sessionId, repoPath }: CardData, now: number): void {
    this.since ??= now
    const id = this.deps.newId()
    const span: OpenSpan = { id, sessionId, repoPath, repo: null, start: now, seen: now }
    this.open.set(sessionId, span)
    // For an application that ends before the first row.
    void this.name(span)
  }

  /** Ends what nobody has heard of for long where it was last seen, and begins anew. */
  private splitAtSilence(now: number): void {
    for (const [sessionId, span] of this.open) {
      if (now - span.seen <= MAX_SILENCE_MS) continue
      this.write(span, span.seen)
      this.open.set(sessionId, { ...span, id: this.deps.newId(), start: now, seen: now })
    }
  }

  private write(span: OpenSpan, end: number): void {
    if (end <= span.start) return
    const stretch = { span, end }
    this.waiting.add(stretch)
    void this.queue(async () => {
      await this.name(span)
      const row = toRow(stretch)
      if (row && !this.closed) await this.file.append([row])
    }).then(() => this.waiting.delete(stretch))
  }

  private async name(span: OpenSpan): Promise<void> {
    if (!this.closed) span.repo = await this.deps.repoOf(span.repoPath)
  }

  /** From here on the time is recorded as it passes, and may not be counted twice. */
  private recordedSince(spans: WorktimeSpan[]): number {
    let since = this.since ?? this.deps.now()
    for (const { start, source } of spans) if (source === 'live') since = Math.min(since, start)
    return since
  }

  /** One piece of work after another. One that fails answers nothing, and doesn't hold up the next. */
  private queue<T>(work: () => Promise<T>): Promise<T | undefined> {
    const done = this.chain.then(work).catch(error => {
      console.warn('Could not read or write the working time', error)
      return undefined
    })
    this.chain = done
    return done
  }
}

/** Null for one without a length, or whose repository has no name yet. */
function toRow({ span, end }: Stretch): WorktimeSpan | null {
  const { id, sessionId, repo, start } = span
  if (repo === null || end <= start) return null
  return { id, sessionId, repo, start, end, source: 'live' }
}
