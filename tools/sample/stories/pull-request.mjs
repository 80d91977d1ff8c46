import { fileURLToPath } from 'node:url'

const pictures = fileURLToPath(new URL('../pictures', import.meta.url))

/**
 * A session that looks after the pull request that is open from the start. What it leaves is shown
 * when somebody opens "#2".
 * @param {'en' | 'ja'} locale @param {Record<'phone' | 'desk', string>} names
 */
const takePictures = (locale, names) => [
  { run: 'git switch --quiet footer' },
  { run: "mkdir -p .vantrel/shots && printf '*\\n' > .vantrel/.gitignore" },
  ...Object.entries(names).map(([screen, name]) => ({
    run: ['before', 'after']
      .map(
        side =>
          `cp '${pictures}/${locale}-${side}-${screen}.png' '.vantrel/shots/${side}-${name}.png'`,
      )
      .join(' && '),
  })),
]

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = {
  en: [
    {
      title: 'Footer with the hours',
      repo: 'teahouse',
      ask: 'Take over #2. The footer stands under the menu; show me how it looks before I merge.',
      ends: 'waiting_input',
      steps: [
        ...takePictures('en', { phone: 'Menu on a phone', desk: 'Menu on a desk' }),
        {
          say: 'The footer is ready. Open #2 to see the page before and after, and what may go wrong.',
        },
      ],
    },
  ],
  ja: [
    {
      title: '営業時間のフッター',
      repo: 'teahouse',
      ask: '#2 を引き継いで。フッターはメニューの下に置く。マージの前に見た目を見せて。',
      ends: 'waiting_input',
      steps: [
        ...takePictures('ja', { phone: 'スマホのメニュー', desk: 'パソコンのメニュー' }),
        {
          say: 'フッターができました。#2 を開くと、変更前と変更後のページと、気をつける所が見られます。',
        },
      ],
    },
  ],
}
