import type { Dictionary } from '../ja'

function tags(numbers: number[]): string {
  return numbers.map(no => `[M${no}]`).join(' ')
}

// The rebuilt opening is checked for the tag [M<no>] of every open commitment, so each text that
// names a commitment writes it in this form. Words in angle brackets are literal.
export const rebuild: Dictionary['rebuild'] = {
  memo: {
    added: no =>
      `Wrote [M${no}] to Vantrel's commitment ledger. When it is done, close it with \`vantrel memo done ${no} "<how it was done>"\`.`,
    done: no => `Closed [M${no}] in Vantrel's commitment ledger.`,
    alreadyDone: no => `[M${no}] in Vantrel's commitment ledger is already closed.`,
    missing: no =>
      `There is no [M${no}] in Vantrel's commitment ledger (check the numbers with \`vantrel memo list\`).`,
    emptyText:
      'There is no text. Write it as `vantrel memo add "<what>" [--with <whom>] [--due <when>]`.',
    noNumber:
      'There is no number. Write it as `vantrel memo done <number> "<how it was done>"` (to close several at once, `vantrel memo done 3,5,7 "<how it was done>"`).',
    unknownSub: sub => `vantrel memo ${sub} is not an operation. Use add, done, list, or show.`,
    listHead: "Vantrel's commitment ledger (open commitments and decisions):",
    listEmpty: "There are no open commitments in Vantrel's commitment ledger.",
    line: m => {
      const head =
        m.source === 'human' ? `[M${m.no}] Human instruction (${m.at}): ` : `[M${m.no}] (${m.at}) `
      const cut =
        m.total === null
          ? ''
          : `… (only the head is shown; ${m.total} characters in all. Read the whole with \`vantrel memo show ${m.no}\`)`
      const facts = [m.with && `with: ${m.with}`, m.due && `due: ${m.due}`].filter(Boolean)
      const about = facts.length > 0 ? ` (${facts.join(' / ')})` : ''
      const reply = m.replyTo ? ` (in reply to the end of the previous reply: "${m.replyTo}")` : ''
      return `${head}${m.text}${cut}${about}${reply}`
    },
    // Characters; the same content takes about twice as many as in Japanese.
    replyTo: { maxText: 80, tail: 400 },
    folded: (tags, n) =>
      `(${n} older open commitments, tags only: ${tags}. Read them with \`vantrel memo list\`, and one in full with \`vantrel memo show <number>\`)`,
    showHead: (no, chars, done) =>
      `The whole of [M${no}] in Vantrel's commitment ledger (${chars} characters${done ? ', closed' : ''}):`,
    noShowNumber: 'There is no number. Write it as `vantrel memo show <number>`.',
    doneMany: (closed, already, missing) =>
      [
        closed.length > 0 && `Closed ${tags(closed)} in Vantrel's commitment ledger.`,
        already.length > 0 && `${tags(already)} already closed.`,
        missing.length > 0 &&
          `${tags(missing)} not found (check the numbers with \`vantrel memo list\`).`,
      ]
        .filter(Boolean)
        .join(' '),
  },
  history: {
    emptyQuery: 'There is no word. Write it as `vantrel history search "<word>"`.',
    unknownSub: sub =>
      `vantrel history ${sub} is not an operation. Use search (find by word) or show (read one record in full by its line number).`,
    none: q => `No record contains "${q}".`,
    head: (q, shown, total) =>
      total > shown
        ? `${total} records contain "${q}"; the newest ${shown} (line, kind, excerpt):`
        : `${total} records contain "${q}" (line, kind, excerpt):`,
    fullHint: command => `Read a record in full with \`${command}\`.`,
    seqPlaceholder: '<line>',
    searchUsage: 'vantrel history search "<word>"',
    noSeq: search =>
      `There is no line number. Write it as \`vantrel history show <line>\` (the line number is the leftmost column of \`${search}\`).`,
    missingSeq: (seq, search) =>
      `There is no readable record at line ${seq}. Check the line number in the leftmost column of \`${search}\`.`,
    badFrom: total =>
      `Write --from as a character position from 1 to ${total} (this record has ${total} characters).`,
    showHead: (seq, kind, total) => `Line ${seq} (${kind}, ${total} characters):`,
    showMore: (total, from, to, command) =>
      `(Characters ${from}-${to} of ${total}. Continue with \`${command}\`)`,
    showEnd: (total, from, to) => `(Characters ${from}-${to} of ${total}. End of the record)`,
    peerReply: 'Their reply',
    kind: {
      human: 'Human instruction',
      team: 'Team message',
      reply: 'Your reply',
      tool: 'Tool call',
      result: 'Tool result',
      notice: 'Vantrel notice',
      rebuild: 'Rebuilt opening',
    },
  },
  prompt: {
    lead: '(From Vantrel) This conversation grew long, so Vantrel rebuilt it as a new one. The previous conversation is no longer in your context. What follows is the source of truth now: Vantrel assembled it from its own ledgers (the commitment ledger and the assignment ledger); it is not a summary.',
    memosHead:
      '## Vantrel\'s commitment ledger (open commitments and decisions. The time in parentheses is when it was noted. Close each with `vantrel memo done <number> "<how it was done>"` when done)',
    memosEmpty: '(There are no open commitments)',
    recentHead: '## Recent conversation (verbatim, without tool calls and results)',
    recentAsk: who => (who === 'human' ? '### Human instruction' : '### Team message'),
    recentReply: '### Your reply',
    recentNoReply: '(No reply text)',
    recentNone: '(No recent conversation)',
    history:
      '## Looking up the previous conversation\nYour earlier record, tool calls and results included, can be searched with `vantrel history search "<word>"` (it returns line numbers and excerpts), and one record is read in full with `vantrel history show <line>`. Do not guess at what is not above; look it up there.',
    close:
      'In this turn, first go over the commitment ledger above. Close with `vantrel memo done <number> "<how it was done>"` (several at once with `vantrel memo done 3,5,7 "<how it was done>"`) only the commitments that the assignment ledger and the recent conversation clearly show as done. Leave open any you cannot tell, and do not ask the human. Then reply with "Received the rebuild" and only the numbers you closed, and end the turn without starting new work.',
  },
  row: (before, after) => `Rebuilt the conversation (${before} → ${after ?? 'new conversation'})`,
  missing: n =>
    `Stopped rebuilding the conversation: the assembled opening was missing ${n} ledger items (continuing the current conversation)`,
  failed: reason => `Could not start claude while rebuilding the conversation: ${reason}`,
}
