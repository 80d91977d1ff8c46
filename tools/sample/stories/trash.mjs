import { patiently } from '../patience.mjs'

const write = (file, text, message) => [
  { write: { file, text } },
  { run: `git add -A && git commit -q -m '${message}'` },
]

/** What ends in the trash: a whole group, and a session of its own. */
const GROUP = { en: 'Autumn labels', ja: '秋のラベル' }
const ALONE = { en: 'Music on the page', ja: 'ページに音楽' }

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = {
  en: [
    {
      title: 'Maple leaves on the labels',
      repo: 'tea-labels',
      group: GROUP.en,
      ask: 'Draw maple leaves on the autumn labels.',
      ends: 'waiting_input',
      steps: [
        ...write('leaves.json', '{ "leaves": 5 }\n', 'Draw maple leaves'),
        { say: 'Five leaves fit on a small label, and they print in **one colour**.' },
      ],
    },
    {
      title: 'Red ink',
      repo: 'tea-labels',
      group: GROUP.en,
      ask: 'Find out whether the printer takes red ink.',
      held: ['If not, ask the shop next door.'],
    },
    {
      title: ALONE.en,
      repo: 'teahouse',
      ask: 'Play quiet music on the page.',
      ends: 'waiting_input',
      steps: [
        ...write('src/music.js', "export const music = 'rain.mp3'\n", 'Play the sound of rain'),
        {
          say: 'The page plays the sound of rain. Most browsers keep it silent until the guest presses something, so I would leave it out.',
        },
      ],
    },
  ],
  ja: [
    {
      title: 'ラベルにもみじ',
      repo: 'tea-labels',
      group: GROUP.ja,
      ask: '秋のラベルにもみじを描いて。',
      ends: 'waiting_input',
      steps: [
        ...write('leaves.json', '{ "leaves": 5 }\n', 'もみじを描く'),
        { say: '小さいラベルには五枚入ります。**一色**で刷れます。' },
      ],
    },
    {
      title: '赤いインク',
      repo: 'tea-labels',
      group: GROUP.ja,
      ask: '赤いインクがプリンターで使えるか調べて。',
      held: ['使えなければ、隣のお店に聞いて。'],
    },
    {
      title: ALONE.ja,
      repo: 'teahouse',
      ask: 'ページで静かな音楽を流して。',
      ends: 'waiting_input',
      steps: [
        ...write('src/music.js', "export const music = 'rain.mp3'\n", '雨の音を流す'),
        {
          say: '雨の音が流れるようにしました。ただ、多くのブラウザーはお客さまが何か押すまで音を出しません。入れないほうがよいと思います。',
        },
      ],
    },
  ],
}

export async function after(calls, idOf) {
  const locale = await calls.getLocale()
  const cards = await calls.listSessions()
  const group = cards.find(({ groupName }) => groupName === GROUP[locale])
  await calls.trashGroup(group.groupId)
  await calls.remove(idOf(ALONE[locale]))
  // The group goes by itself; the window opens on what stays.
  await patiently(async () => (await calls.listTrash()).items.length === 2)
}
