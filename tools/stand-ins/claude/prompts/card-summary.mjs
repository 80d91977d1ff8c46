/** The steps of any work, and the words of the log that show that it was done. */
const STEPS = [
  { en: 'Look around', ja: '中身を見る', shown: /^\[(Tool|ツール)\]/m },
  { en: 'Make the change', ja: '変更する', shown: /git commit/ },
  { en: 'Open a pull request', ja: 'PRを出す', shown: /gh pr create/ },
]

/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: [
      'Your job is to summarize the state of an AI coding session',
      'AIコーディングセッションの状況を要約する係',
    ],
    answer(prompt) {
      // The log may be in another language than what is asked of it.
      const language = prompt.includes('AIコーディングセッションの') ? 'ja' : 'en'
      const checklist = STEPS.map(step => ({
        label: step[language],
        done: step.shown.test(prompt),
      }))
      return { checklist }
    },
  },
]
