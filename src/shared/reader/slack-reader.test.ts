import { expect, test } from 'vitest'
import type { AxNode } from './ax-tree'
import { bodyOf } from './slack-body'
import { slackReader } from './slack-reader'

const { extract, learn, linkTo, place, replyCount, title, where } = slackReader
const TEAM = 'T0WORKSHOP'
const ROOM = 'C0GENERAL'
const TS = '1700000000.000100'

const say = (v: string): AxNode => ({ r: 'AXStaticText', v })
const box = (c: string[], ...k: AxNode[]): AxNode => ({ r: 'AXGroup', c, k })
const post = (i: string, t: string, ...k: AxNode[]): AxNode => ({
  i,
  t,
  k: [box(['c-message_kit__hover'], ...k)],
})
const page = (path: string, ...k: AxNode[]): AxNode => ({
  k: [
    {
      r: 'AXWindow',
      t: 'Old title',
      k: [{ r: 'AXWebArea', u: `https://app.slack.com${path}`, k }],
    },
  ],
})

test.each<[string, AxNode[], string]>([
  ['lines', [box(['p-rich_text_section'], say('one'), say('two'))], 'one\ntwo'],
  [
    'a link and bold words within their line',
    [
      box(
        ['p-rich_text_section'],
        say('see'),
        say(' '),
        { r: 'AXLink', k: [say('the plan')] },
        { s: 'AXStrongStyleGroup', k: [say(' today')] },
        say(', please'),
        say('bye'),
      ),
    ],
    'see the plan today, please\nbye',
  ],
  [
    'code and quotations',
    [say('try'), box(['c-mrkdwn__pre'], say('a'), say('b')), box(['x-quote'], say('c'), say('d'))],
    'try\n```\na\nb\n```\n> c\n> d',
  ],
  [
    'no names, times, buttons, pictures or reactions',
    [
      box(['c-message__sender_button'], say('Hana')),
      box(['c-message_kit__reaction_bar_x'], say('3')),
      { r: 'AXButton', k: [say('More')] },
      { r: 'AXImage', k: [say('face')] },
      say('hello'),
    ],
    'hello',
  ],
  ['no more than one empty line', [say('a\n\n\n\nb  \t')], 'a\n\nb'],
])('the text of a post: %s', (_, k, text) => {
  expect(bodyOf({ k })).toBe(text)
})

test('a page that is nested deeper than the stack is read all the same', () => {
  let node = say('deep')
  for (let depth = 0; depth < 50_000; depth++) node = { r: 'AXGroup', k: [node] }
  expect(
    extract(page(`/client/${TEAM}/${ROOM}`, post(`message-list_${TS}`, '', node)), null),
  ).toEqual([{ ts: TS, who: null, text: 'deep', files: [], replies: null, notice: false }])
})

test('posts of the conversation and of one thread, and what is none', () => {
  const inThread = (parent: string, ts: string) => `${ROOM}-${parent}-thread-list-Thread_${ts}`
  const tree = page(
    `/client/${TEAM}/${ROOM}`,
    post('message-list_0000000000.000001', 'Introduction'),
    post(`message-list_${TS}`, 'Hana : hello : you', say('hello'), {
      c: ['c-pillow_file_container'],
      d: 'plan.pdf',
    }),
    { i: 'message-list_1700000001.000100', k: [say('x')] },
    post('message-list_1700000003.000100', 'Ren : joined', {
      r: 'AXButton',
      c: ['c-message__rollup_member_1'],
      t: 'Ren joined',
    }),
    box(['p-threads_flexpane__separator'], say('1,200 replies')),
    post(inThread(TS, '1700000009.000100'), 'Ren : yes', say('yes')),
    post(inThread('1700000003.000100', '1700000009.000200'), 'Ren : no', say('no')),
  )
  expect(extract(tree, null)).toEqual([
    { ts: TS, who: 'Hana', text: 'hello', files: ['plan.pdf'], replies: null, notice: false },
    {
      ts: '1700000003.000100',
      who: null,
      text: 'Ren joined',
      files: [],
      replies: null,
      notice: true,
    },
  ])
  expect(extract(tree, TS).map(({ text }) => text)).toEqual(['yes'])
  expect(where(tree)).toEqual({ workspace: TEAM, conversation: ROOM, thread: TS, message: null })
  expect(replyCount(tree, TS)).toBe(1200)
  expect(replyCount(tree, '1700000077.000100')).toBeNull()
})

test.each([
  ['1.200 Antworten', 1200],
  ['1\u202f200 réponses', 1200],
  ['12 件の返信', 12],
])('%s', (label, count) => {
  const tree = page(
    `/client/${TEAM}/${ROOM}`,
    box(['p-threads_flexpane__separator'], say(label)),
    post(`${ROOM}-${TS}-thread-list-Thread_${TS}`, 'Ren : yes', say('yes')),
  )
  expect(replyCount(tree, TS)).toBe(count)
})

test('the name comes from the selected row, as the window keeps an old one', () => {
  const row = (i: string, name: string, ...c: string[]) => ({
    r: 'AXRow',
    i,
    k: [box(c, say(name))],
  })
  const selected = 'p-channel_sidebar__channel--selected'
  const rows = [row(ROOM, 'general', selected), row('C0ORDERS', 'orders')]
  const tree = (room: string) =>
    page(`/client/${TEAM}/${room}`, box(['p-channel_sidebar'], ...rows))
  expect(title(tree(ROOM))).toBe('general')
  expect(title(tree('C0ORDERS'))).toBe('Old title')
})

test('the host of a workspace is learned from one that stands alone on the screen', () => {
  const time = (host: string) => ({ c: ['c-timestamp'], u: `https://${host}/archives/${ROOM}/p1` })
  const on = (...hosts: string[]) => learn(page(`/client/${TEAM}/${ROOM}`, ...hosts.map(time)))
  const found = { where: 'workshop.slack.com', workspace: TEAM }
  expect(on('workshop.slack.com', 'Workshop.slack.com', 'app.slack.com', 'slack.example')).toEqual(
    found,
  )
  expect(on('workshop.slack.com', 'kobo.slack.com')).toBeNull()
})

const AT = { workspace: TEAM, conversation: ROOM, thread: null, message: null }
test.each([
  [`https://app.slack.com/client/${TEAM}/${ROOM}`, AT],
  [`https://app.slack.com/client/${TEAM}/${ROOM}/thread/${ROOM}-${TS}`, { ...AT, thread: TS }],
  [`https://app.slack.com/client/${TEAM}/${ROOM}/thread/${ROOM}`, AT],
  [`https://w.slack.com/archives/${ROOM}/p1700000000000100`, { ...AT, message: TS }],
  [`https://w.slack.com/archives/${ROOM}/p170000000000010?thread_ts=${TS}`, { ...AT, thread: TS }],
  [`https://w.slack.com/messages/${ROOM}/?thread_ts=1`, AT],
  [`https://app.slack.com/client/${TEAM}`, null],
  [`https://w.slack.com.example/archives/${ROOM}`, null],
])('%s', (link, expected) => {
  const found = place(link, { 'w.slack.com': TEAM })
  expect(found).toEqual(expected && { ok: true, place: expected })
})

test('a workspace that the table doesn’t know, or names with an id that no link takes', () => {
  const unknown = { ok: false, where: 'w.slack.com' }
  expect(place(`https://w.slack.com/archives/${ROOM}`, {})).toEqual(unknown)
  expect(place(`https://w.slack.com/archives/${ROOM}`, { 'w.slack.com': 'X1' })).toEqual(unknown)
})

test('a link into the application holds the place and nothing else', () => {
  expect(linkTo({ ...AT, conversation: null })).toBe(`slack://open?team=${TEAM}`)
  expect(linkTo({ ...AT, thread: TS, message: TS })).toBe(
    `slack://channel?team=${TEAM}&id=${ROOM}&thread_ts=${TS}&message=${TS}`,
  )
  expect(() => linkTo({ ...AT, conversation: `${ROOM}&x=1` })).toThrow('not a Slack place')
})
