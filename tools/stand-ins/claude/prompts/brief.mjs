/** What an assistant adds to the name of the choice that it would take. */
const MARK = /\s*[(（](?:recommended|推奨)[)）]\s*$/i

/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: ['write the explainer for the question.', '上の材料から、問いの解説を書いて。'],
    answer(prompt, ja) {
      // The card stands last in the materials, as JSON.
      const questions = JSON.parse(/^\[\n[\s\S]*?^\]$/m.exec(prompt)?.[0] ?? '[]')
      const { history, terms, option, reason, ...later } = ja ? JA : EN
      return {
        history,
        questions: questions.map(({ question, options }) => {
          const marked = options.findIndex(({ label }) => MARK.test(label))
          const best = Math.max(marked, 0)
          const explain = ({ label }, at) => ({
            label,
            ...option(label.replace(MARK, ''), at === best),
            recommended: at === best,
          })
          return { terms, options: options.map(explain), reason: reason(question), ...later }
        }),
      }
    },
  },
  {
    lines: ['(About the question "', '（問い「'],
    answer: (_, ja) =>
      ja
        ? 'どちらを選んでも、あとから **数分で** 変えられます。迷うなら、使う人が先に気づくほうを選んでください。'
        : 'Either can be changed later **within minutes**. When in doubt, take the one that people notice first.',
  },
]

const EN = {
  history: [
    'You asked for the work above, and the AI has prepared everything that does not depend on your taste.',
    '- The page already greets its guests\n- What is left can be done in more than one way',
    'Both ways are about as much work, so the AI asks before it goes on.',
  ].join('\n\n'),
  terms: [{ term: 'Page', meaning: 'what guests see when they open the address' }],
  option: (name, best) => ({
    effect: `If you pick "${name}", the AI changes one file and shows you the page. Guests see it with their next visit. The work takes a few minutes.`,
    pros: ['It is quick to do.', 'Nothing else has to change.'],
    cons: [best ? 'It takes some room on small screens.' : 'Some guests may miss it.'],
    fit: best ? 'Pages that most guests see once.' : 'Pages whose guests come back.',
  }),
  reason: question => `It answers "${question}" for most guests, and is the easiest to take back.`,
  reversible: true,
  reversibleNote: 'Moving to another choice means changing the same file again.',
}

const JA = {
  history: [
    '上の作業を頼まれ、AI は好みに左右されないところまで用意しました。',
    '- ページはもう客にあいさつします\n- 残りは、やり方がいくつかあります',
    'どれも手間は同じくらいなので、進める前に訊いています。',
  ].join('\n\n'),
  terms: [{ term: 'ページ', meaning: 'アドレスを開いた客が見る画面' }],
  option: (name, best) => ({
    effect: `「${name}」を選ぶと、AI がファイルを一つ直してページを見せます。客には次に開いたときから見えます。作業は数分です。`,
    pros: ['すぐにできる。', 'ほかを変えなくてよい。'],
    cons: [best ? '小さい画面では場所を取る。' : '気づかない客もいる。'],
    fit: best ? '一度だけ見る客が多いページ。' : '何度も来る客が多いページ。',
  }),
  reason: question => `「${question}」に多くの客の目で答えられ、いちばん戻しやすいからです。`,
  reversible: true,
  reversibleNote: '別の案に移るには、同じファイルをもう一度直します。',
}
