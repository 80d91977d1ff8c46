/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: [
      'You are a reviewer who did not write this change',
      'あなたはこの変更を書いた本人ではないレビュアーです。',
    ],
    answer: () => ({ findings: [] }),
  },
  { lines: ['You are the verifier.', 'あなたは検証役です。'], answer: () => ({ keep: [] }) },
]
