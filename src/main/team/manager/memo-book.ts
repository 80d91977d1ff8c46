import { t } from '../../../shared/i18n'
import { groupDigits } from '../../../shared/numbers'
import { messageOf } from '../../../shared/result'
import { type CommandReply, refuse, say } from '../../../shared/team/command-reply'
import { type MemoView, memoLine } from '../../../shared/team/memo'
import { readDone, readNewMemo, readShow } from '../../../shared/team/memo-call'
import {
  addMemo,
  type MemoSheet,
  moveOpen,
  openMemos,
  replyToOf,
  toMemoView,
} from '../../../shared/team/memo-sheet'
import type { MemoStore } from '../../stores/memo-store'

interface MemoDeps {
  store: Pick<MemoStore, 'get' | 'set' | 'write' | 'remove'>
  /** The cards show what is open. */
  changed(): void
}

/** What sessions promised and decided, and what the person asked of those who lead a team. */
export class MemoBook {
  /** Sessions whose next instruction somebody else wrote in the person's name. */
  private readonly skipped = new Set<string>()

  constructor(private readonly deps: MemoDeps) {}

  open(sessionId: string): MemoView[] {
    return openMemos(this.deps.store.get(sessionId)).map(toMemoView)
  }

  /** Settles once it is written, or can't be. */
  async noteHuman(sessionId: string, text: string, lastReply: string | null): Promise<void> {
    const words = text.trim()
    if (this.skipped.delete(sessionId) || words === '') return
    const { store } = this.deps
    const replyTo = replyToOf(words, lastReply)
    const memo = { text: words, with: null, due: null, source: 'human' as const, replyTo }
    store.set(sessionId, addMemo(store.get(sessionId), memo, Date.now()))
    await this.keep()
  }

  skipNextHuman(sessionId: string): void {
    this.skipped.add(sessionId)
  }

  cancelSkip(sessionId: string): void {
    this.skipped.delete(sessionId)
  }

  moveOpen(fromId: string, toId: string): void {
    const { store } = this.deps
    const moved = moveOpen(store.get(fromId), store.get(toId))
    store.set(fromId, moved.from)
    store.set(toId, moved.to)
    void this.keep()
  }

  forget(sessionId: string): Promise<void> {
    this.skipped.delete(sessionId)
    return this.deps.store.remove(sessionId)
  }

  /** What `vantrel memo` answers to the session. */
  command(sessionId: string, sub: string, args: string): CommandReply | Promise<CommandReply> {
    switch (sub.trim()) {
      case '':
      case 'list':
        return say(this.list(sessionId))
      case 'add':
        return this.add(sessionId, args)
      case 'done':
        return this.close(sessionId, args)
      case 'show':
        return this.show(sessionId, args)
      default:
        return refuse(t.rebuild.memo.unknownSub(sub))
    }
  }

  private list(sessionId: string): string {
    const { listHead, listEmpty } = t.rebuild.memo
    const open = this.open(sessionId)
    return open.length === 0 ? listEmpty : [listHead, ...open.map(memoLine)].join('\n')
  }

  private async add(sessionId: string, args: string): Promise<CommandReply> {
    const { store } = this.deps
    const words = readNewMemo(args)
    if (words.text === '') return refuse(t.rebuild.memo.emptyText)
    const sheet = store.get(sessionId)
    const { next: no } = sheet
    store.set(sessionId, addMemo(sheet, { ...words, source: 'ai', replyTo: null }, Date.now()))
    const failure = await this.write(sessionId, ({ next, items }) => ({
      next,
      items: items.filter(memo => memo.no !== no),
    }))
    return failure ?? say(t.rebuild.memo.added(no))
  }

  private async close(sessionId: string, args: string): Promise<CommandReply> {
    const { store } = this.deps
    const { memo: texts } = t.rebuild
    const call = readDone(args)
    if (!call) return refuse(texts.noNumber)
    const { next, items } = store.get(sessionId)
    const known = call.numbers.filter(number => items.some(({ no }) => no === number))
    const closed = items
      .filter(({ no, doneAt }) => doneAt === null && known.includes(no))
      .map(({ no }) => no)
    const already = known.filter(number => !closed.includes(number))
    const missing = call.numbers.filter(number => !known.includes(number))
    const set = (doneAt: number | null, doneNote: string | null) => (sheet: MemoSheet) => ({
      ...sheet,
      items: sheet.items.map(memo =>
        closed.includes(memo.no) ? { ...memo, doneAt, doneNote } : memo,
      ),
    })
    if (closed.length > 0) {
      store.set(sessionId, set(Date.now(), call.note)({ next, items }))
      const failure = await this.write(sessionId, set(null, null))
      if (failure) return failure
    }
    const [number = 0, ...others] = call.numbers
    if (others.length > 0) {
      const text = texts.doneMany(inOrder(call.numbers, closed), already, missing)
      return { ok: closed.length > 0, text }
    }
    if (closed.length > 0) return say(texts.done(number))
    return refuse(already.length > 0 ? texts.alreadyDone(number) : texts.missing(number))
  }

  private show(sessionId: string, args: string): CommandReply {
    const { memo: texts } = t.rebuild
    const number = readShow(args)
    if (number === null) return refuse(texts.noShowNumber)
    const memo = this.deps.store.get(sessionId).items.find(({ no }) => no === number)
    if (!memo) return refuse(texts.missing(number))
    const head = texts.showHead(number, groupDigits(memo.text.length), memo.doneAt !== null)
    return say(`${head}\n${memo.text}`)
  }

  /**
   * Answers a refusal when the change can't be kept; `undo` takes it back then. A session relies on its
   * notes when its conversation is gone, so none may be there only until the next start.
   */
  private async write(
    sessionId: string,
    undo: (sheet: MemoSheet) => MemoSheet,
  ): Promise<CommandReply | null> {
    const { store, changed } = this.deps
    changed()
    try {
      await store.write()
      return null
    } catch (error) {
      store.set(sessionId, undo(store.get(sessionId)))
      // Another change may have been kept meanwhile, and this one with it.
      void this.keep()
      return refuse(t.prompt.team.refused.failed(messageOf(error)))
    }
  }

  /** What the application notes itself has nobody to tell: it goes on from memory. */
  private keep(): Promise<void> {
    this.deps.changed()
    return this.deps.store
      .write()
      .catch(error => console.warn('Could not write memos.json, the state in memory counts', error))
  }
}

function inOrder(numbers: number[], of: number[]): number[] {
  return numbers.filter(number => of.includes(number))
}
