import { PLACE } from '../../stand-ins/claude/sayings.mjs'
import { START } from '../files.mjs'

const CODE = [
  '```js',
  'const TAX = 0.1',
  'export const gross = net => Math.round(net * (1 + TAX))',
  '```',
].join('\n')

const MENU = `export const menu = [
  { name: 'Sencha', net: 450 },
  { name: 'Hojicha', net: 400 },
  { name: 'Genmaicha', net: 420 },
]
`

const SERVE = START['src/serve.js']
  .replace('import { menu }', "import { hours } from './hours.js'\nimport { menu }")
  .replace("'', ...menu", "hours, '', ...menu")

/** Goes on long enough to be watched, and to be interrupted. */
export const atLength = (say, done) => [
  { pace: 1 },
  ...['src/menu.js', 'src/serve.js', 'src/greeting.js', 'package.json'].flatMap(file => [
    { think: 45_000 },
    { tool: { name: 'Read', input: { file_path: file }, output: file } },
  ]),
  { say },
  { think: 180_000 },
  { run: 'node --test' },
  { say: done },
]

export const commit = message => ({ run: `git add -A && git commit -q -m '${message}'` })

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = {
  en: [
    {
      title: 'Prices with tax',
      repo: 'teahouse',
      ask: 'Show the prices with tax on the menu. Keep the net price for shops.',
      ends: 'running',
      steps: [
        {
          say: `The menu keeps its prices as text. I make them numbers, and add the tax **in one place**:\n\n${CODE}`,
        },
        { write: { file: 'src/menu.js', text: MENU } },
        ...atLength(
          'Two pages print a price. Both ask `gross` now.',
          'The menu shows prices with tax.',
        ),
      ],
    },
    {
      title: 'Greeting on the page',
      repo: 'teahouse',
      ask: 'Greet the guests on the page, and ask me where.',
      ends: 'waiting_permission',
      steps: [
        { say: 'There are three good places for it.' },
        { pace: 1 },
        { ask: [PLACE.en] },
        { say: 'Done, as you chose.' },
      ],
    },
    {
      title: 'Opening hours',
      repo: 'teahouse',
      ask: 'Guests ask when we are open. Put the hours where they look first.',
      ends: 'waiting_input',
      steps: [
        { run: 'cat src/serve.js' },
        {
          write: {
            file: 'src/hours.js',
            text: "export const hours = 'Open from 10 to 18, closed on Mondays'\n",
          },
        },
        { write: { file: 'src/serve.js', text: SERVE } },
        commit('Show the opening hours under the greeting'),
        {
          say: 'The hours stand right under the greeting now. Shall I open a pull request?',
        },
      ],
    },
    {
      title: 'Menu in French',
      repo: 'teahouse',
      ask: 'Translate the menu into French.',
      ends: 'waiting_input',
      steps: [
        { run: 'cat src/menu.js' },
        { pace: 1 },
        { giveUp: 'API Error: the connection was lost' },
      ],
    },
    {
      title: 'Pictures of the teas',
      repo: 'teahouse',
      ask: 'Add a picture to every tea, at most 100 KB each.',
      held: ['Then check the page on a narrow phone.'],
    },
    {
      title: 'Labels in two sizes',
      repo: 'tea-labels',
      group: 'Spring labels',
      ask: 'Print the labels in two sizes.',
      ends: 'waiting_input',
      steps: [
        { write: { file: 'sizes.json', text: '{ "small": [40, 25], "large": [70, 45] }\n' } },
        commit('Print labels in two sizes'),
        { say: 'Both sizes print, small by default.' },
      ],
    },
    {
      title: 'Cherry blossom border',
      repo: 'tea-labels',
      group: 'Spring labels',
      ask: 'Draw a border of cherry blossoms around the spring labels.',
      ends: 'running',
      steps: [
        { say: 'I draw one blossom and repeat it, so that every size gets a clean edge.' },
        ...atLength('The corners need a blossom of their own.', 'The border fits both sizes.'),
      ],
    },
  ],
  ja: [
    {
      title: '税込み価格の表示',
      repo: 'teahouse',
      ask: 'メニューに税込み価格を出して。お店向けには税抜きも残して。',
      ends: 'running',
      steps: [
        { say: `価格が文字列で入っています。数値に直し、税は**一か所**で足します。\n\n${CODE}` },
        { write: { file: 'src/menu.js', text: MENU } },
        ...atLength(
          '価格を出すページは二つあり、どちらも `gross` を使うようにしました。',
          'メニューに税込み価格が出るようになりました。',
        ),
      ],
    },
    {
      title: 'ページのあいさつ',
      repo: 'teahouse',
      ask: 'お客さまへのあいさつをページに入れて。場所は私に聞いて。',
      ends: 'waiting_permission',
      steps: [
        { say: '置き場所の候補が三つあります。' },
        { pace: 1 },
        { ask: [PLACE.ja] },
        { say: '選んだとおりにしました。' },
      ],
    },
    {
      title: '営業時間',
      repo: 'teahouse',
      ask: '営業時間をよく聞かれます。最初に目に入る場所に出して。',
      ends: 'waiting_input',
      steps: [
        { run: 'cat src/serve.js' },
        {
          write: {
            file: 'src/hours.js',
            text: "export const hours = '10時から18時まで、月曜定休'\n",
          },
        },
        { write: { file: 'src/serve.js', text: SERVE } },
        commit('あいさつの下に営業時間を出す'),
        {
          say: 'あいさつのすぐ下に営業時間を出しました。プルリクを作りましょうか。',
        },
      ],
    },
    {
      title: 'メニューのフランス語訳',
      repo: 'teahouse',
      ask: 'メニューをフランス語に訳して。',
      ends: 'waiting_input',
      steps: [
        { run: 'cat src/menu.js' },
        { pace: 1 },
        { giveUp: 'API Error: the connection was lost' },
      ],
    },
    {
      title: 'お茶の写真',
      repo: 'teahouse',
      ask: 'すべてのお茶に写真を付けて。一枚 100 KB まで。',
      held: ['そのあと、幅の狭いスマートフォンで確かめて。'],
    },
    {
      title: '二つの大きさのラベル',
      repo: 'tea-labels',
      group: '春のラベル',
      ask: 'ラベルを二つの大きさで刷れるようにして。',
      ends: 'waiting_input',
      steps: [
        { write: { file: 'sizes.json', text: '{ "small": [40, 25], "large": [70, 45] }\n' } },
        commit('ラベルを二つの大きさで刷る'),
        { say: 'どちらの大きさでも刷れます。何も選ばなければ小さいほうです。' },
      ],
    },
    {
      title: '桜の縁取り',
      repo: 'tea-labels',
      group: '春のラベル',
      ask: '春のラベルに桜の縁取りを描いて。',
      ends: 'running',
      steps: [
        { say: '花を一つ描いて繰り返します。どの大きさでも端がきれいに収まります。' },
        ...atLength('角には専用の花が要ります。', '縁取りはどちらの大きさにも合います。'),
      ],
    },
  ],
}
