/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: [
      'You write a one-page "understanding" of a pull request.',
      'write the one-page understanding of this PR',
      'あなたは「PR の理解の1枚」を書く係',
    ],
    answer: (_, ja) => (ja ? JA : EN),
  },
  {
    lines: [
      '[Reader contract]',
      '［読み手の約束］',
      "You answer a PO's questions about a pull request.",
    ],
    answer: (_, ja) =>
      ja
        ? 'はい、**いつでも元に戻せます**。戻すと営業時間の行が消えるだけで、メニューと価格はそのままです。\n\nたとえば月曜に戻しても、火曜のお客さまには今までと同じページが出ます。'
        : 'Yes, **you can take it back at any time**. Only the line with the opening hours goes; the menu and its prices stay.\n\nFor example: take it back on Monday, and guests on Tuesday see the page they have always known.',
  },
]

const EN = {
  summary: 'Guests read the opening hours on the page, and no longer have to call.',
  behaviors: [
    {
      who: 'Guests, on every page',
      before: 'They had to call to learn the opening hours',
      after: 'The hours stand under the menu, also on a phone',
    },
    {
      who: 'Whoever answers the telephone',
      before: 'Several calls a day ask for the hours',
      after: 'The page answers them',
    },
  ],
  decisions: [
    {
      headline: 'The hours stand under the menu',
      decision: 'They come last, in small letters',
      why: 'Guests read the menu first, and the hours before they leave.',
      rejected: [{ option: 'A line at the very top', reason: 'it pushes the menu down on phones' }],
      by: 'human',
      basis: '"The footer stands under the menu"',
    },
    {
      headline: 'Holidays are not shown',
      decision: 'Only the usual week is written down',
      why: 'Nobody keeps a list of the holidays yet.',
      rejected: [],
      by: 'ai',
      basis: 'Not in the materials',
    },
  ],
  risks: [
    {
      headline: 'Guests may come on a holiday',
      risk: 'The page says "open" on days when nobody is there.',
      revert: 'A wasted way cannot be made good',
      revertible: 'no',
    },
    {
      headline: 'Longer pages on small phones',
      risk: 'Some guests scroll once more to the end.',
      revert: 'Go back to the previous version',
      revertible: 'yes',
    },
  ],
}

const JA = {
  summary: 'お客さまが営業時間をページで読めるようになり、電話で訊かずに済む。',
  behaviors: [
    {
      who: 'お客さま（どのページでも）',
      before: '営業時間は電話で訊くしかない',
      after: 'メニューの下に営業時間が出る',
    },
    {
      who: '電話に出る人',
      before: '営業時間を訊く電話が毎日ある',
      after: 'ページが代わりに答える',
    },
  ],
  decisions: [
    {
      headline: '営業時間はメニューの下に置く',
      decision: 'ページの最後に小さな字で出す',
      why: 'お客さまは先にメニューを読み、帰る前に時間を確かめるから。',
      rejected: [{ option: 'いちばん上に出す', reason: 'スマホでメニューが下がる' }],
      by: 'human',
      basis: '「メニューの下にフッターを置く」',
    },
    {
      headline: '祝日の休みは出さない',
      decision: 'ふだんの一週間だけを書く',
      why: '祝日の一覧をまだ誰も持っていないから。',
      rejected: [],
      by: 'ai',
      basis: '材料に無い',
    },
  ],
  risks: [
    {
      headline: '休みの日に来てしまう',
      risk: '誰もいない祝日にも「営業中」と読める。',
      revert: '無駄足は取り返せない',
      revertible: 'no',
    },
    {
      headline: '小さい画面で少し長くなる',
      risk: '最後まで見るのに一度多く送ることになる。',
      revert: '前の版に戻す',
      revertible: 'yes',
    },
  ],
}
