import { describe, expect, test } from 'vitest'
import { DICTIONARIES } from './index'

const { ja, en } = DICTIONARIES
const both = [ja, en]

/** Every fixed text below a group. */
function textsOf(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  if (typeof value === 'object' && value !== null) return Object.values(value).flatMap(textsOf)
  return []
}

describe('texts that are read back', () => {
  test('no prompt holds the agreement mark whole, which would read as an agreement', () => {
    const mark = ['[[', 'vantrel:spec-agreed', ']]'].join('')
    for (const { prompt } of both) {
      const sent = [
        ...textsOf(prompt),
        prompt.team.run.grill('/spec', '/diagnose', prompt.bigPicture),
        prompt.concierge.router('Add a search', prompt.concierge.noSkills),
      ]
      expect(sent.filter(text => text.includes(mark))).toEqual([])
    }
  })

  test.each(both)('members are told to write the very policy mark that is searched for', texts => {
    const { prompt } = texts
    expect(prompt.team.run.grill('', '', '')).toContain(prompt.policyMark)
    expect(prompt.team.letter('policy', 'Search', '1a2b3c4d', '')).toContain(prompt.policyMark)
  })

  test.each(both)('the words that a reader parses are those the prompts ask for', texts => {
    const { prompt, style, chat, github, workBoard } = texts
    for (const label of Object.values(style.compose.labels)) {
      expect(prompt.replyNote).toContain(`# ${label}`)
    }
    for (const heading of Object.values(style.compose.headings)) {
      expect(prompt.replyNote).toContain(`**${heading}**`)
    }
    expect(prompt.team.help).toContain(`# ${style.compose.labels.want}`)
    expect(prompt.team.help).toContain(`# ${style.compose.labels.latest}`)
    expect(prompt.prBrief.system).toContain(github.understand.absent)
    const box = prompt.brief.system.match(/『(.+?)』|'(None.+?)'/)
    expect(chat.question.free).toContain(box?.[1] ?? box?.[2])
    const [member = ''] = workBoard.member('|').split('|')
    expect(prompt.workStatus.head).toContain(member)
  })

  test.each(both)('a mark that a prompt explains is the one its material carries', ({ prompt }) => {
    const draft = prompt.repoSetupDraft({ repoPath: '', candidates: '', commands: '', current: '' })
    expect(draft).toContain(prompt.repoSetupDraftInRepo)
    expect(draft).toContain(prompt.repoSetupDraftOnlyHere)
  })
})

describe('a prompt that depends on its arguments', () => {
  const e = en.prompt
  const j = ja.prompt

  test.each([
    [e.shell.exitCode(0), '(exit code 0)'],
    [e.shell.exitCode(null), '(ended by a signal)'],
    [
      e.promote.specLine(''),
      'Work from the spec agreed in this conversation (there is no spec file)',
    ],
    [j.promote.specLine('.vantrel/a.html'), '承認済みの仕様書 `.vantrel/a.html` を読む'],
    [
      e.brief.about('', 'Which one?', 'Why?'),
      '(About the question "Which one?". Full question: Which one?)\nWhy?',
    ],

    [e.team.context(61, true), 'context 61% (high)'],
    [j.team.context(null, false), 'コンテキスト不明'],
    [e.team.showContext(62, 124_600, 200_000), 'Context: 62% (125k / 200k tokens)'],
    [e.team.showContext(null, 0, 0), 'Context: unknown (not running)'],

    [e.team.approvals([], []), 'Approvals: none'],
    [e.team.approvals(['ann', 'bo'], []), 'Approvals: humans 2 (ann, bo) / bots 0'],
    [j.team.approvals(['ann'], ['lint']), '承認: 人 1（ann） / bot 1（lint）'],

    [e.team.ledger.ci.green(0), 'CI green'],
    [e.team.ledger.ci.pending(1), 'CI pending (1 fix)'],
    [e.team.ledger.ci.red(0), 'CI red (0 fixes)'],
    [j.team.ledger.ci.green(2), 'CI 緑（直し2回）'],
    [j.team.ledger.ci.red(0), 'CI 赤（直し0回）'],
    [e.team.ledger.ai.left(1, 1), 'AI review round 1, 1 finding left'],
    [e.team.ledger.ai.fixing(2, 3), 'AI review round 2, fixing 3 findings'],

    [
      e.team.rateLimit(['「Search」（1a2b3c4d）'], null, false, false),
      'It stopped at the usage limit. Assignments to this member will not progress until the limit resets.',
    ],
    [
      e.team.rateLimit(['A', 'B'], '8/12 06:09', true, false),
      '2 members stopped at the usage limit of the same AI account: A, B. The limit resets around 8/12 06:09. At that time Vantrel resumes them automatically and hands over the held assignments (no need to reassign).',
    ],
    [
      j.team.rateLimit(['A', 'B'], null, false, false),
      '同じ AI アカウントの利用上限に達して、配下 2 本が止まりました: A、B。上限が戻るまで、これらの配下には割り当てても進みません。',
    ],

    [e.team.refused.delivery('gone'), 'That session no longer exists.'],
    [e.team.refused.delivery('The disk is full.'), 'The disk is full.'],
  ])('%s', (text, expected) => {
    expect(text).toBe(expected)
  })

  test.each([
    [e.team.run.report.end({ kind: 'red', pr: 7, failed: [] }), '(failed checks: unknown)'],
    [j.team.ciSettled(7, false, []), '（落ちたチェック: 不明）'],
    [e.team.stall({ kind: 'noReport', lastReply: '' }), 'Last reply: (none)\n'],
    [e.team.stall({ kind: 'wakeFailed', reason: '' }), 'from dormancy. The held'],
    [e.team.stall({ kind: 'wakeFailed', reason: 'no login' }), 'from dormancy (no login). The'],
    [j.team.prWatch.review('ann（人）', ''), '- ann（人）: （本文なし）'],
  ])('a missing value leaves no gap: %s', (text, expected) => {
    expect(text).toContain(expected)
  })

  test('a run cut off by a restart names its pull request only when it had one', () => {
    const end = e.team.run.report.end
    expect(end({ kind: 'restarted', at: 'work', pr: null })).not.toContain('#')
    expect(end({ kind: 'restarted', at: 'work', pr: 7 })).toContain(
      'observed. The PR it was on is #7. Read',
    )
    expect(end({ kind: 'restarted', at: 'ci', pr: 7 }).match(/#7/g)).toHaveLength(1)
  })

  test('the pull request step ends with the skill for its body, or with nothing', () => {
    const step = (pr: string) =>
      e.promote.implement({
        spec: 'S',
        fill: 'F',
        implement: 'I',
        review: 'R',
        pr,
        base: 'main',
        body: 'B',
        title: 'Say "hello"',
      })[8]
    expect(step('')).toMatch(/exactly "Say "hello"" as .* a draft$/)
    expect(step(e.promote.prWith('/pr', 3))).toMatch(/a draft\. Write the body following \/pr /)
  })

  test('without skills an assignment begins with the screenshots', () => {
    for (const { prompt } of both) {
      expect(prompt.team.run.work('').startsWith(prompt.prShots)).toBe(true)
      expect(prompt.team.run.work('Implement /build')).toContain('Implement /build')
    }
  })

  test('a member pushes to the branch of a named pull request, or looks it up first', () => {
    for (const { prompt } of both) {
      const known = prompt.team.run.named(7, 'fix/search')
      expect(known).toContain('`git push origin HEAD:fix/search`')
      expect(known).not.toContain('gh pr view')
      expect(prompt.team.run.named(7, null)).toContain('`gh pr view 7 --json')
    }
  })

  test('approval is offered only for a spec that awaits it', () => {
    for (const { prompt } of both) {
      const refused = prompt.team.refused.specInProgress
      expect(refused('Search', '1a2b3c4d', true)).toContain('vantrel approve 1a2b3c4d')
      expect(refused('Search', '1a2b3c4d', false)).not.toContain('vantrel approve')
    }
  })

  test('instructions to organise show what is missing as missing', () => {
    const text = e.organizeInstructions({ premise: '', claudeMd: 'Test first.', rules: [] })
    expect(text).toMatch(/\(do not change\):\n\(none\)\n\n.*\nTest first\.\n\n.*\n\(none\)$/)
    const rules = [
      { name: 'api', paths: ['src/api/**', '*.sql'], body: 'Check input.' },
      { name: 'tone', paths: [], body: 'Be brief.' },
    ]
    expect(e.organizeInstructions({ premise: '', claudeMd: '', rules })).toContain(
      '### api (paths: src/api/** *.sql)\nCheck input.\n\n### tone (paths: none = always)\nBe brief.',
    )
  })
})
