import { AGREED } from '../../stand-ins/claude/prompts/concierge.mjs'
import { atLength, commit } from './sessions.mjs'

/**
 * A wish that needs no talk. The spec is called what the person wrote.
 * @param {string} title @param {string} wish @param {string} reply @param {'working' | 'paused'} phase
 */
const agreed = (title, wish, reply, phase) => ({
  title,
  repo: 'tea-labels',
  ask: wish,
  autopilot: true,
  phase,
  steps: [{ say: `${reply}\n\n${AGREED}` }],
})

/** What `claude` does once the spec of that name is approved. */
const built = (wish, steps) => ({
  if: { text: /[ぁ-ん]/.test(wish) ? `タイトルは「${wish}」` : `use exactly "${wish}"` },
  steps,
})

const LIST = { write: { file: 'allergens.json', text: '{ "Genmaicha": ["rice"] }\n' } }

export const TURNS = [
  built('Name the allergens on every label', [
    LIST,
    ...atLength('Two labels are too small for a list.', 'Every label names its allergens.'),
  ]),
  built('ラベルにアレルゲンを載せる', [
    LIST,
    ...atLength('二つのラベルは一覧には小さすぎます。', 'すべてのラベルに載りました。'),
  ]),
  built('Mark the teas without caffeine', [{ run: 'ls' }, { limit: {} }]),
  built('カフェインのないお茶に印を付ける', [{ run: 'ls' }, { limit: {} }]),
  built('Print the date of the harvest', [
    { write: { file: 'harvest.json', text: '{ "Sencha": "May" }\n' } },
    commit('Print the date of the harvest'),
    { say: 'The date stands under the name. May I push it?' },
  ]),
  built('収穫した月をラベルに刷る', [
    { write: { file: 'harvest.json', text: '{ "煎茶": "5月" }\n' } },
    commit('収穫した月をラベルに刷る'),
    { say: '名前の下に月が出ます。push してもいいですか。' },
  ]),
]

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = {
  en: [
    {
      title: 'Tasting evenings',
      repo: 'teahouse',
      ask: 'Guests should find our tasting evenings on the page.',
      autopilot: true,
      ends: 'waiting_input',
      steps: [
        {
          say: 'The page has room for them under the menu. One thing is yours to decide: shall an evening that is full still be shown?',
        },
      ],
    },
    {
      title: 'What a guest pays',
      repo: 'teahouse',
      ask: 'Guests read one price and pay another at the till. Let the menu say what they pay.',
      autopilot: true,
      // It goes on to a pull request, which is green and the person's a minute later.
      ends: 'running',
      steps: [
        { say: `Then every price includes the tax, and shops still see the net one.\n\n${AGREED}` },
      ],
    },
    agreed(
      'Allergens',
      'Name the allergens on every label',
      'Then each label gets a line with them.',
      'working',
    ),
    agreed(
      'Without caffeine',
      'Mark the teas without caffeine',
      'Then those three get a small moon.',
      'paused',
    ),
    agreed(
      'Date of the harvest',
      'Print the date of the harvest',
      'Then the month stands under the name.',
      'paused',
    ),
  ],
  ja: [
    {
      title: '試飲会の案内',
      repo: 'teahouse',
      ask: '試飲会の予定をページで見つけられるようにして。',
      autopilot: true,
      ends: 'waiting_input',
      steps: [
        {
          say: 'メニューの下に置けます。一つだけ決めてください。満席の回も載せますか。',
        },
      ],
    },
    {
      title: 'お客さまが払う金額',
      repo: 'teahouse',
      ask: 'メニューの金額とレジで払う金額が違います。払う金額をメニューに出して。',
      autopilot: true,
      // It goes on to a pull request, which is green and the person's a minute later.
      ends: 'running',
      steps: [{ say: `では価格はすべて税込みにし、お店向けには税抜きも残します。\n\n${AGREED}` }],
    },
    agreed('アレルゲン', 'ラベルにアレルゲンを載せる', 'ではラベルに1行ずつ足します。', 'working'),
    agreed(
      'カフェインなし',
      'カフェインのないお茶に印を付ける',
      'では三つのお茶に小さな月を付けます。',
      'paused',
    ),
    agreed('収穫の月', '収穫した月をラベルに刷る', 'では名前の下に月を出します。', 'paused'),
  ],
}
