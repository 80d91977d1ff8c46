/** Questions of the assistant, in both languages. */
export const PLACE = {
  en: {
    question: 'Where should the greeting stand?',
    header: 'Place',
    multiSelect: false,
    options: [
      { label: 'At the top', description: 'Seen first, and pushes the rest down' },
      { label: 'In the footer', description: 'Quiet, and on every page' },
      { label: 'Nowhere', description: 'Leave it as it is' },
    ],
  },
  ja: {
    question: 'あいさつはどこに置きますか？',
    header: '場所',
    multiSelect: false,
    options: [
      { label: 'いちばん上', description: '最初に目に入り、ほかは下がる' },
      { label: 'フッター', description: '静かで、どのページにも出る' },
      { label: '置かない', description: '今のままにする' },
    ],
  },
}
export const LANGUAGES = {
  en: {
    question: 'Which languages should it speak?',
    header: 'Languages',
    multiSelect: true,
    options: [
      { label: 'English', description: '' },
      { label: 'Japanese', description: '' },
      { label: 'French', description: 'Needs a translator' },
    ],
  },
  ja: {
    question: 'どの言語で話しますか？',
    header: '言語',
    multiSelect: true,
    options: [
      { label: '英語', description: '' },
      { label: '日本語', description: '' },
      { label: 'フランス語', description: '翻訳する人が要る' },
    ],
  },
}

const CODE = [
  '```ts',
  'export function greet(name: string, hour: number): string {',
  "  const part = hour < 12 ? 'morning' : hour < 18 ? 'afternoon' : 'evening'",
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the code that is shown
  '  return `Good ${part}, ${name}!`',
  '}',
  '```',
].join('\n')

/** A long answer with everything that Markdown can hold. */
export const LONG = {
  en: `## How the greeting works

The page asks **once** for the hour and keeps the answer. Three things matter:

1. The hour comes from the *visitor's* clock.
2. The name may be missing; then we greet without it.
3. Nothing is stored.

${CODE}

| Hour | Greeting |
| --- | --- |
| 8 | Good morning |
| 14 | Good afternoon |
| 21 | Good evening |

> A greeting that comes late is worse than none.

- [x] Words for every part of the day
- [ ] Holidays

Details stand in [the notes](https://example.com/greeting).`,
  ja: `## あいさつの仕組み

ページは時刻を**一度だけ**たずね、その答えを使い続けます。大事なことは三つです。

1. 時刻は*見る人*の時計のもの
2. 名前がなければ、名前なしであいさつする
3. 何も保存しない

${CODE}

| 時刻 | あいさつ |
| --- | --- |
| 8 | おはようございます |
| 14 | こんにちは |
| 21 | こんばんは |

> 遅れて出るあいさつなら、ないほうがいい。

- [x] 一日のそれぞれの時間の言葉
- [ ] 祝日

くわしくは[メモ](https://example.com/greeting)にあります。`,
}
