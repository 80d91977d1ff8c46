import { describe, expect, it } from 'vitest'
import { en } from './en'
import { ja } from './ja'

const memo = {
  no: 3,
  source: 'ai' as const,
  at: '11/18 09:12',
  text: 'ship it',
  total: null,
  with: null,
  due: null,
  replyTo: null,
}
const fullMemo = {
  ...memo,
  source: 'human' as const,
  total: '2,001',
  with: 'Aki',
  due: '11/20',
  replyTo: 'ship?',
}
const quiet = { archive: 0, read: 0, unread: 0, label: 0, threads: ['a'] }
const busy = { ...quiet, archive: 2, read: 5, threads: ['a', 'b', 'c', 'd', 'e', 'f', 'g'] }
const outcomes = { fixed: 0, reasoned: 0, left: 0, unknown: 2 }
const evening = new Date(2026, 11, 26, 21, 4, 5)
const letter = { to: 'a@example.com', subject: 'Hi', draftId: 'r1' }

describe('texts that depend on their values', () => {
  it.each([
    [en.trash.openAria(0), 'Trash'],
    [en.trash.openAria(2), 'Trash (2)'],
    [en.trash.daysLeft(1), '1 day left'],
    [en.trash.daysLeft(0), '0 days left'],
    [[7, 30, 3].map(en.trash.span).join(), '1 week,1 month,3 days'],
    [[7, 30, 3].map(ja.trash.span).join(), '1週間,1ヶ月,3日'],
    [en.github.issueTab([12]), 'Issue #12'],
    [en.github.issueTab([12, 13, 14]), 'Issues 3'],
    [
      en.github.handOverText('#7', 'aki', null, 'one\ntwo'),
      'Address this comment on #7.\n\naki\n> one\n> two',
    ],
    [
      ja.github.handOverText('#7', 'aki', 'src/a.ts:4', 'one'),
      '#7 のコメントに対応して。\n\n`src/a.ts:4`（aki）\n> one',
    ],
    [en.github.bar.changes_requested(null), 'Changes were requested'],
    [en.github.understand.failed(''), 'Could not write the understanding'],
    [ja.github.understand.exited(null, ''), '理解の1枚を書く claude が終了しました（exit -）'],
    [en.github.understand.ask.exited(0, 'boom'), 'The claude answering exited (exit 0: boom)'],
    [en.worktime.month(2026, 1), 'January 2026'],
    [en.instructions.cmd.listRow('api', [], true), '  api  (always read)  (not checked in review)'],
    [
      en.instructions.cmd.listRow('premise', ['src/**'], false, true),
      '  premise  (product premise, always read)',
    ],
    [
      en.instructions.cmd.historyRow({ rev: 'abcd1234', at: evening.getTime(), message: 'x' }),
      '  abcd1234  12/26/2026, 9:04:05 PM  x',
    ],
    [ja.instructions.chars(12000), '12,000字'],
    [
      en.mail.row.organized(busy),
      'Organized Gmail this turn: archived 2, read 5 (threads a, b, c, d, e and 2 more). Archived mail stays in "All Mail" in Gmail',
    ],
    [
      ja.mail.row.organized({ ...quiet, label: 1 }),
      'このターンで Gmail を整理しました: ラベル 1件（スレッド a）',
    ],
    [
      en.mail.command.organizedReply({
        action: 'label',
        threadId: 't1',
        add: [],
        remove: ['A', 'B'],
      }),
      '(From Vantrel) Changed labels of thread t1 (added: none / removed: A, B). To undo, swap + and - and run vantrel mail label again.',
    ],
    [
      ja.mail.send.told([
        { ...letter, result: 'sent', at: evening.toISOString() },
        { ...letter, result: 'declined', at: null },
      ]),
      [
        '（Vantrel より）メールの送信の確かめの結果です。',
        '- 下書き r1（宛先: a@example.com・件名: Hi）: 送りました（2026/12/26 21:04:05）',
        '- 下書き r1（宛先: a@example.com・件名: Hi）: 人が送らないを選びました（下書きは Gmail に残っています）',
        '人にこの結果を1行で伝えてください。',
      ].join('\n'),
    ],
    [en.rebuild.memo.line(memo), '[M3] (11/18 09:12) ship it'],
    [
      en.rebuild.memo.line(fullMemo),
      '[M3] Human instruction (11/18 09:12): ship it… (only the head is shown; 2,001 characters in all. Read the whole with `vantrel memo show 3`) (with: Aki / due: 11/20) (in reply to the end of the previous reply: "ship?")',
    ],
    [ja.rebuild.memo.line({ ...memo, due: '11/20' }), '[M3]（11/18 09:12） ship it（期限: 11/20）'],
    [
      ja.rebuild.memo.doneMany([3], [], [5, 7]),
      'Vantrel の約束の台帳の [M3] を閉じました。 [M5] [M7] はありません（`vantrel memo list` で番号を確かめてください）。',
    ],
    [
      en.rebuild.history.head('x', 30, 45),
      '45 records contain "x"; the newest 30 (line, kind, excerpt):',
    ],
    [en.rebuild.history.head('x', 3, 3), '3 records contain "x" (line, kind, excerpt):'],
    [
      ja.aiReview.report.cycle(1, 3, null),
      'AI レビュー 1周目: blocking 3 件 → 残り （読めませんでした）',
    ],
    [en.aiReview.report.cycle(2, 0, 0), 'AI review round 2: blocking 0 → left 0'],
    [
      en.aiReview.stats.row('request', 2, outcomes, null),
      '- request: blocking 2 → fixed 0, resolved with a reason 0, left 0, unknown 2 (fix rate —)',
    ],
    [
      en.aiReview.prompt.priorThread('a.ts:4', false, 'b', ['c']),
      '- [open] a.ts:4: b\n  - reply: c',
    ],
    [en.nextTeam.members.count(1, 0), '1 member · 0 running'],
    [ja.nextTeam.members.ci(null), 'CI'],
    [en.nextChat.fold['team-letter'](1), '1 team message'],
  ])('%j', (text, expected) => {
    expect(text).toBe(expected)
  })

  it('a diff of Markdown does not close the fence around it', () => {
    const diff = '+```ts\n+a\n+```\n+````'
    for (const { prompt } of [ja.aiReview, en.aiReview]) {
      expect(prompt.diff(diff)).toContain(`\n\`\`\`\`\`diff\n${diff}\n\`\`\`\`\``)
      expect(prompt.delta('+a')).toContain('\n```diff\n+a\n```')
    }
  })
})

describe.each([
  ['ja', ja],
  ['en', en],
] as const)('texts that name other texts (%s)', (_, t) => {
  it('the reviewers find every section they are sent to', () => {
    const { prompt } = t.aiReview
    const nameOf = (section: string) => section.match(/^## ([^（(:]+)/)![1]!.trim()
    expect(prompt.head(10, '')).toContain(nameOf(prompt.lens.correctness))
    expect(prompt.head(10, '')).toContain(nameOf(prompt.assignment('')))
    expect(prompt.lens.design(true)).toContain(nameOf(prompt.premise('')))
    expect(prompt.verify(10)).toContain(nameOf(prompt.candidates('')))
    expect(prompt.verifyRule).toContain(nameOf(prompt.rules('')))
  })

  it('the mail rules set aside the length line that the style note really has', () => {
    const line = t.mail.compose.rules({
      subjectChars: 40,
      paragraphs: 5,
      sentencesPerParagraph: 4,
      chars: 800,
      bulletItems: 7,
    })
    const length = line.match(/長くても3〜4文|3 to 4 sentences at most/)?.[0]
    expect(length).toBeDefined()
    expect(t.style.initial).toContain(length)
  })

  it('the drafts and their checks use the headings that are read back', () => {
    const { headings, labels, prompt, retry, recheck, issue } = t.style.compose
    const asked = prompt({ style: '', material: '', reply: true })
    for (const heading of Object.values(headings)) {
      for (const text of [asked, retry('', ''), recheck('')])
        expect(text).toContain(`**${heading}**`)
      expect(issue.shape).toContain(heading)
    }
    expect(asked).toContain(labels.note)
    expect(t.mail.compose.prompt({ style: '', material: '', rules: '' })).toContain(labels.note)
  })

  it('a refused login names the button that copies the request', () => {
    expect(t.mail.login.admin('x')).toContain(t.mail.page.copyAdmin)
  })
})
